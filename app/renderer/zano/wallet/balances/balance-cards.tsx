// The row of balances in the wallet view.
import { render } from "preact";
import { ZANO_ASSET_ID } from "../../../../contract/zano-assets.js";
import { formatSpotPrice, formatUsd } from "../../../lib/amounts/dollars.js";
import { assetUrl } from "../../../lib/page/asset-url.js";
import { BalanceCard } from "../../../lib/ui/balance-card.js";
import { $, setText } from "../../../lib/ui/dom.js";
import { ZANO_DISPLAY_DECIMALS } from "../../constants.js";
import { state } from "../../state.js";
import { getAssetPriceUsd } from "../asset-price.js";
import { BALANCE_TILES, describeAsset, getTotal, toAmountText, toNumber } from "./holdings.js";

/** ZANO's twelve decimals would not fit. */
const maxDecimals = (assetId: string) =>
  assetId === ZANO_ASSET_ID ? ZANO_DISPLAY_DECIMALS : undefined;

export function renderWalletBalances(): void {
  const grid = $("walletBalancesGrid");
  const card = $("walletBalancesCard");
  card.hidden = !state.currentWalletFile;
  if (card.hidden) return;
  render(
    BALANCE_TILES.map((tile) => <Tile {...tile} />),
    grid,
  );
  const others = listOtherAssets();
  const warning = state.isViewOnly ? " (may include spent money)" : "";
  setText($("walletOtherAssets"), `Also in this wallet: ${others.join(", ")}${warning}`);
  $("walletOtherAssets").hidden = !others.length;
}

/** The amounts of assets that have no card. */
function listOtherAssets(): string[] {
  return [...state.balancesById]
    .filter(([id, { totalAtomic }]) => totalAtomic && !BALANCE_TILES.some((tile) => tile.id === id))
    .map(([id, { totalAtomic }]) => `${toAmountText(id, totalAtomic)} ${describeAsset(id).ticker}`);
}

function Tile({ id: assetId, logo, ticker }: (typeof BALANCE_TILES)[number]) {
  const total = getTotal(assetId);
  const price = getAssetPriceUsd(ticker) ?? 0;
  const value = toNumber(assetId, total) * price;
  const worth = value > 0 ? formatUsd(value, { isRough: true }) : undefined;
  const amount = toAmountText(assetId, total, maxDecimals(assetId));
  return (
    <BalanceCard
      icon={assetUrl(logo)}
      title={ticker}
      price={formatSpotPrice(price) ?? undefined}
      // An unknown balance gets its card too, so that nothing below moves when the balance arrives.
      amount={amount}
      // Without its spend key, a wallet sees what comes in, but not everything that goes out.
      value={state.isViewOnly && total ? `May include spent ${ticker}` : worth}
    />
  );
}
