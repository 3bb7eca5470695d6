// Updates everything outside the forms that shows balances.
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../contract/zano-assets.js";
import { formatUsd } from "../../../lib/amounts/dollars.js";
import { isOfToday } from "../../../lib/amounts/known-price.js";
import { ZANO_DISPLAY_DECIMALS } from "../../constants.js";
import { state } from "../../state.js";
import { getAssetPriceUsd } from "../asset-price.js";
import { renderWalletBalances } from "./balance-cards.js";
import { forgetHeaderSnapshot, readHeaderSnapshot, saveHeaderSnapshot } from "./header-snapshot.js";
import {
  getTotal,
  isPortfolioKnown,
  portfolioText,
  toAmountText,
  toNumber,
  zanoText,
} from "./holdings.js";
import { renderSidebarAccountCard } from "./sidebar-card.js";

/** Called when balances or prices have changed. */
export function renderHeaderBalance(): void {
  renderSidebarAccountCard();
  renderWalletBalances();
  // Prices also arrive before the wallet program has answered, and while the wallet is locked.
  if (!isPortfolioKnown()) return;
  // These figures would be shown before it is known that they may be too high.
  if (state.isViewOnly) return forgetHeaderSnapshot();

  const zano = getTotal(ZANO_ASSET_ID);
  const zanoUsd = toNumber(ZANO_ASSET_ID, zano) * (getAssetPriceUsd("ZANO") ?? 0);
  const qusd = toNumber(QUSD_ASSET_ID, getTotal(QUSD_ASSET_ID));
  saveHeaderSnapshot({
    headline: `${formatUsd(qusd, { sign: "" })} qUSD`,
    zano: `${toAmountText(ZANO_ASSET_ID, zano, ZANO_DISPLAY_DECIMALS)} ZANO`,
    zanoUsd: zanoUsd > 0 ? ` ${formatUsd(zanoUsd, { isRough: true })}` : null,
    sidebarQusd: portfolioText(),
    sidebarZano: zanoText(),
  });
}

/** Fills the time until the wallet program answers. */
export function renderHeaderBalanceFromCache(): void {
  const snapshot = readHeaderSnapshot();
  if (snapshot) {
    renderSidebarAccountCard({
      // The wallet's worth on another day says nothing about today.
      qusdAmount: isOfToday(snapshot.ts ?? 0) ? snapshot.sidebarQusd : null,
      zanoAmount: snapshot.sidebarZano,
    });
  }
  renderWalletBalances();
}
