// The Receive view: the wallet's address, and a link for whoever is to pay it a certain amount.
import { ZANO_PAY_HOST } from "../../../bridge/build-settings.js";
import { getAssetsFor } from "../../../bridge/zano-assets.js";
import { atomicToDisplayString, parseAmountToAtomic } from "../../lib/amounts/currency.js";
import { createLogger } from "../../lib/logger.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { $, copyText, setText } from "../../lib/ui/dom.js";
import { showDropdown } from "../../lib/ui/dropdown.js";
import { onSessionChange, state, currentSession } from "../state.js";
import { switchView } from "../views.js";
import { showBaseAddress } from "../wallet/address.js";
import { getAssetLogoUrl } from "../wallet/asset-selector.js";

export interface PaymentRequest {
  /** The address to pay. */
  to: string;
  /** Its ticker. */
  asset: string;
  /** As typed. */
  amount: string;
}

const RECV_PAY_BASE = `https://${ZANO_PAY_HOST}/pay`;
const TYPING_PAUSE_MS = 220;
const CAPTION_DECIMALS = 8;

/** A payment link names its asset by the ticker. */
const REQUEST_ASSETS = getAssetsFor("wallet").map(({ id, ticker, fullName = ticker }) => ({
  value: ticker,
  label: fullName,
  icon: getAssetLogoUrl(id),
}));

const log = createLogger("receive");
let qrRequests = 0;
let typingTimer: ReturnType<typeof setTimeout> | undefined;

const getField = (id: string) => $<HTMLInputElement>(id);

/** Answers "" where there is nothing to ask for. */
export function buildPaymentLink({ to, asset, amount }: PaymentRequest): string {
  if (!to || parseAmountToAtomic(amount) === 0n) return "";
  const query = new URLSearchParams({ amount: amount.trim(), asset, to });
  return `${RECV_PAY_BASE}?${query}`;
}

export function initReceive(): void {
  showDropdown($("recvRequestAsset"), REQUEST_ASSETS, "qUSD");
  // Nobody may be shown the address of the wallet before.
  onSessionChange(() => showAddress(""));
  $("btnOpenReceive").addEventListener("click", () => {
    switchView("receive");
    void loadReceiveAddress();
  });
  $("recvRequestAsset").addEventListener("change", refreshRequestPaymentLink);
  $("recvRequestAmount").addEventListener("input", refreshAfterTyping);
  for (const [buttonId, fieldId] of [
    ["btnCopyRecvAddress", "recvAddress"],
    ["btnCopyRequestLink", "recvRequestLink"],
  ] as const) {
    const button = $(buttonId);
    button.addEventListener("click", () => void copyText(getField(fieldId).value, button));
  }
}

function showAddress(address: string, placeholder = "—"): void {
  Object.assign(getField("recvAddress"), { value: address, placeholder });
  refreshRequestPaymentLink();
}

/** The code always holds what the view shows: the link, or without one the address. */
function refreshRequestPaymentLink(): void {
  const to = getField("recvAddress").value;
  const asset = $("recvRequestAsset").dataset.value!;
  const amount = getField("recvRequestAmount").value;
  const link = buildPaymentLink({ to, asset, amount });
  getField("recvRequestLink").value = link;
  $("btnCopyRequestLink").toggleAttribute("disabled", !link);
  const figure = atomicToDisplayString(parseAmountToAtomic(amount), undefined, CAPTION_DECIMALS);
  const payCaption = `Scan to pay ${groupThousands(figure)} ${asset}`;
  setText($("recvQrCaption"), link ? payCaption : "Scan to send to this wallet");
  void renderReceiveQr(link || to);
}

async function renderReceiveQr(text: string): Promise<void> {
  const request = ++qrRequests;
  setQrLoading(text !== "");
  if (!text) return $("recvQr").removeAttribute("src");
  const answer = await zano.walletQr(text).catch(() => null);
  if (request !== qrRequests) return;
  if (answer?.ok) $("recvQr").setAttribute("src", answer.dataUrl);
  setQrLoading(false);
}

function setQrLoading(isLoading: boolean): void {
  $("recvQr").parentElement?.classList.toggle("loading", isLoading);
}

async function loadReceiveAddress(): Promise<void> {
  if (state.walletAddress) return showAddress(state.walletAddress);
  showAddress("", "Loading address…");
  setQrLoading(true);
  const isCurrent = currentSession();
  const address = await showBaseAddress().catch((error: unknown) => {
    log.warn("no address:", error);
    return "";
  });
  if (isCurrent()) showAddress(address, address ? "—" : "Could not load address — try again");
}

function refreshAfterTyping(): void {
  clearTimeout(typingTimer);
  typingTimer = setTimeout(refreshRequestPaymentLink, TYPING_PAUSE_MS);
}
