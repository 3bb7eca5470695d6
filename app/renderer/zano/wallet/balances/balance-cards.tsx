// The row of balances in the wallet view.
import { render } from "preact";
import { ZANO_ASSET_ID } from "../../../../contract/zano-assets.js";
import { formatSpotPrice, formatUsd } from "../../../lib/amounts/dollars.js";
import { assetUrl } from "../../../lib/page/asset-url.js";
import { BalanceCard } from "../../../lib/ui/balance-card.js";
import { $ } from "../../../lib/ui/dom.js";
import { ZANO_DISPLAY_DECIMALS } from "../../constants.js";
import { state } from "../../state.js";
import { getAssetPriceUsd } from "../asset-price.js";
import { BALANCE_TILES, getTotal, toAmountText } from "./holdings.js";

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
}

function Tile({ id: assetId, logo, ticker }: (typeof BALANCE_TILES)[number]) {
  const total = getTotal(assetId);
  const price = getAssetPriceUsd(ticker) ?? 0;
  const value = Number(toAmountText(assetId, total)) * price;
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
