// The Receive view: the wallet's address, and a link that asks for a certain amount.
import { ZANO_PAY_HOST } from "../../../contract/build-settings.js";
import { getAssetsFor } from "../../../contract/zano-assets.js";
import { readAmount } from "../../lib/amounts/currency.js";
import { createLogger } from "../../lib/logger.js";
import { createReceive, type PaymentRequest } from "../../lib/receive/receive.js";
import { $ } from "../../lib/ui/dom.js";
import { showDropdown } from "../../lib/ui/dropdown.js";
import { wireDirectDeposit } from "../direct-deposit/card.js";
import { onSessionChange, state, currentSession } from "../state.js";
import { switchView } from "../views.js";
import { showBaseAddress } from "../wallet/address.js";
import { getAssetLogoUrl } from "../wallet/asset-selector.js";
import { wireDepositChoice } from "./deposit-choice.js";
import { RECEIVE_IDS } from "./receive.js";

interface PaymentLink {
  /** The address to pay. */
  to: string;
  /** The asset's ticker. */
  asset?: string;
  amount: string;
}

type Receive = ReturnType<typeof createReceive>;

const DEFAULT_ASSET = "qUSD";
const RECV_PAY_BASE = `https://${ZANO_PAY_HOST}/pay`;

/**
 * The picker's options and `findDecimals` share this list, so each ticker that can be picked has
 * an entry to take decimals from.
 */
const ASSETS = getAssetsFor("wallet");
/** Payment links name their asset by its ticker. */
const ASSET_OPTIONS = ASSETS.map(({ id, ticker, fullName = ticker }) => ({
  value: ticker,
  label: fullName,
  icon: getAssetLogoUrl(id),
}));

const log = createLogger("receive");

/** Returns "" if there is no address or no valid amount. */
export function buildPaymentLink({ to, asset = DEFAULT_ASSET, amount }: PaymentLink): string {
  const address = to.trim();
  if (!address || !readAmount(amount, findDecimals(asset)).ok) return "";
  // `URLSearchParams` escapes the values. If `readAmount` accepts the amount, " Zx1 " with "2.5"
  // and no asset gives the query amount=2.5&asset=qUSD&to=Zx1.
  const query = new URLSearchParams({
    amount: amount.trim(),
    asset,
    to: address,
  });
  return `${RECV_PAY_BASE}?${query}`;
}

export function initReceive(): void {
  const assetPicker = $("recvRequestAsset");
  // `readRequest` takes the ticker from the picker's `data-value`, so the dropdown is set up with
  // its default before `createReceive` gets that function.
  showDropdown(assetPicker, ASSET_OPTIONS, DEFAULT_ASSET);
  const receive = createReceive({
    ids: RECEIVE_IDS,
    fields: ["recvRequestAmount"],
    readRequest,
    onSessionChange,
  });
  assetPicker.addEventListener("change", receive.refresh);
  $("btnOpenReceive").addEventListener("click", () => {
    switchView("receive");
    void loadReceiveAddress(receive);
  });
  // The address is read from the state when the event arrives, not during this setup, when it may
  // still be empty.
  addEventListener("zuderud-eviduv:address-ready", () => receive.showAddress(state.walletAddress));
  wireDepositChoice(receive.showOther);
  wireDirectDeposit();
}

function readRequest(to: string, amount: string): PaymentRequest {
  const asset = $("recvRequestAsset").dataset.value!;
  const link = buildPaymentLink({ to, asset, amount });
  return { link, ticker: asset, decimalPoint: findDecimals(asset) };
}

/**
 * Gives undefined for a ticker that isn't in `ASSETS`.
 */
function findDecimals(asset: string): number | undefined {
  return ASSETS.find(({ ticker }) => ticker === asset)?.decimalPoint;
}

/**
 * Shows a known address at once. Otherwise a placeholder stands in until `showBaseAddress`
 * settles. A failure is logged and becomes "", which leads to the message to try again, so it
 * doesn't reject the promise that the click handler ignores.
 */
async function loadReceiveAddress(receive: Receive): Promise<void> {
  if (state.walletAddress) return receive.showAddress(state.walletAddress);
  receive.showAddress("", "Loading address…");
  receive.setLoading(true);
  // Taken before the wait, so that an address which arrives after the session has changed isn't
  // shown in the next one.
  const isCurrent = currentSession();
  const address = await showBaseAddress().catch((error: unknown) => {
    log.warn("no address:", error);
    return "";
  });
  if (!isCurrent()) return;
  receive.showAddress(address, address ? "—" : "Could not load address — try again");
}
