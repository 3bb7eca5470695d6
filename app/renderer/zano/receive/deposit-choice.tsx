// With Direct Deposit on, Receive shows either the wallet's own address or a coin's, as the user
// chooses.
import { render } from "preact";
import { assetUrl } from "../../lib/page/asset-url.js";
import type { OtherAddress } from "../../lib/receive/receive.js";
import { $ } from "../../lib/ui/dom.js";
import { DD_ASSETS, type DdAssetKey } from "../direct-deposit/assets.js";
import { type CoinChip, CoinChips } from "../direct-deposit/coin-chips.js";
import { getCurrentDeposit, onCurrentDepositChange } from "../direct-deposit/current.js";
import { OutageNotice } from "../direct-deposit/outage-notice.js";
import { isServiceDown, onServiceDownChange } from "../direct-deposit/requests.js";
import { onSessionChange } from "../state.js";
import { onViewShown } from "../views.js";

/**
 * A coin's key or "wallet", so one value says which chip is chosen; `paint` treats "wallet" as
 * having no coin.
 */
type Choice = DdAssetKey | "wallet";

const WALLET: CoinChip<Choice> = {
  key: "wallet",
  ticker: "Wallet",
  title: "Your Zano wallet address (qUSD, ZANO and wrapped assets)",
  logo: "qusd.svg",
};

/**
 * The selector starts hidden with an empty group. `paint` in `wireDepositChoice` finds these
 * elements by id, fills in the chips and decides what shows, so the ids must match in both places.
 */
export function DepositChoice() {
  return (
    <>
      <div id="recvDdSelector" class="field" hidden>
        <span class="label">Deposit address</span>
        <div id="recvDdAssets" class="assetTags" role="group" aria-label="Deposit address" />
      </div>
      <OutageNotice id="recvDownBanner" />
    </>
  );
}

/** Replaces the list of assets, which would look like the coins to choose from. */
export function WalletAssetsHint() {
  return (
    <p id="recvWalletAssetsHint" class="hint" hidden>
      Also receives ZANO and wrapped assets (BTCX, ETHX, BCHX, TONX, SOLX) at this address.
    </p>
  );
}

/**
 * Needs the view's elements in the page, because it paints at once. Each event ends in `paint`,
 * which works everything out anew from the current deposit, the service state and `chosen`.
 * `showOther` gets null for the wallet's own address.
 */
export function wireDepositChoice(showOther: (shown: OtherAddress | null) => void): void {
  let chosen: Choice = "wallet";
  /** The coin and address that the view shows, or "" for the wallet's own address. */
  let shown = "";

  // A coin chosen earlier doesn't outlast a session change or a new visit to Receive: both go back
  // to the wallet's own address.
  const chooseWallet = () => choose("wallet");
  onSessionChange(chooseWallet);
  onViewShown((view) => {
    if (view === "receive") chooseWallet();
  });
  onCurrentDepositChange(paint);
  onServiceDownChange(paint);
  paint();

  function choose(key: Choice): void {
    chosen = key;
    paint();
  }

  function paint(): void {
    const addresses = getCurrentDeposit()?.addresses;
    const coins = DD_ASSETS.filter(({ key }) => addresses?.[key]);
    const coin = coins.find(({ key }) => key === chosen);
    // If the chosen coin no longer has an address, the choice falls back to the wallet. This is
    // stored, so the coin isn't chosen again by itself when its address returns.
    chosen = coin?.key ?? "wallet";
    const chips = coins.map((one) => ({
      ...one,
      title: `Receive ${one.name} on ${one.network} — auto-converts to qUSD`,
    }));
    render(
      <CoinChips<Choice> chips={[WALLET, ...chips]} chosen={chosen} onChoose={choose} />,
      $("recvDdAssets"),
    );
    $("recvDdSelector").hidden = !addresses;
    $("recvDownBanner").hidden = !addresses || !isServiceDown();
    $("recvSupportedAssets").hidden = Boolean(addresses);
    const hint = $("recvWalletAssetsHint");
    hint.hidden = !addresses;
    // It keeps its space, so that the card's height doesn't change.
    hint.style.visibility = coin ? "hidden" : "";

    $<HTMLImageElement>("recvQrLogo").src = assetUrl((coin ?? WALLET).logo);
    // The address is part of the comparison, so a new address for the same coin is passed on too,
    // but a repaint that changes neither isn't. At the first paint both texts are "", so
    // `showOther` isn't called.
    const next = coin ? `${coin.key} ${addresses![coin.key]}` : "";
    if (next === shown) return;
    shown = next;
    showOther(
      coin
        ? {
            address: addresses![coin.key],
            caption: `Auto-converts to qUSD\n${coin.networkShort} network`,
          }
        : null,
    );
  }
}
