// Compares an offer with the figure that the user saw when they started the swap.
import { isBelowShownPayout } from "../../../contract/payout-limit.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { atomicFloorFromDecimal, withTicker } from "../../lib/swap/amounts.js";
import {
  findAsset,
  isChecked,
  isSameAmount,
  NOT_CHECKED_TEXT,
  type SwapOfferTerms,
} from "./offer.js";

/** The receive amount that a form shows, with everything it depends on. */
export interface ShownSwapFigure {
  readonly sendAssetId: string;
  readonly receiveAssetId: string;
  readonly sendAtomic: bigint;
  readonly receiveAtomic: bigint;
}

type QuoteComparison =
  { ok: true } | { ok: false; code: "not-checked" | "not-shown" | "worse"; message: string };

const AGAIN =
  "Nothing was signed. The form now shows this figure. Press Start Exchange again to swap at this price.";

/** Takes an estimate's figures. Returns null if there is no estimate. */
export function shownSwapQuote(shown: {
  sendAssetId: string;
  receiveAssetId: string;
  sendAmount: string;
  receiveAmount: string;
}): ShownSwapFigure | null {
  const [sent, received] = [findAsset(shown.sendAssetId), findAsset(shown.receiveAssetId)];
  if (!sent || !received || sent.assetId === received.assetId) return null;
  const sendAtomic = atomicFloorFromDecimal(shown.sendAmount, sent.decimals);
  const receiveAtomic = atomicFloorFromDecimal(shown.receiveAmount, received.decimals);
  if (!sendAtomic || !receiveAtomic) return null;
  return Object.freeze({
    sendAssetId: sent.assetId,
    receiveAssetId: received.assetId,
    sendAtomic,
    receiveAtomic,
  });
}

/** An offer may be shown for confirmation if it pays about as much as the form showed, or more. */
export function compareOfferWithShownQuote(
  terms: SwapOfferTerms,
  shown: ShownSwapFigure | null,
): QuoteComparison {
  if (!isChecked(terms)) return { ok: false, code: "not-checked", message: NOT_CHECKED_TEXT };
  const { ticker, decimals, atomic, amount } = terms.receive;
  const offered = withTicker(amount, ticker);
  if (!shown || !belongsTo(shown, terms)) {
    const message = `The swap server offers ${offered} for this swap. ${AGAIN}`;
    return { ok: false, code: "not-shown", message };
  }
  if (!isBelowShownPayout(atomic, shown.receiveAtomic)) return { ok: true };
  const was = withTicker(atomicToDisplayString(shown.receiveAtomic, decimals), ticker);
  const message = `The price changed. The form showed ${was}; the swap server now offers ${offered}. ${AGAIN}`;
  return { ok: false, code: "worse", message };
}

function belongsTo(shown: ShownSwapFigure, { send, receive }: SwapOfferTerms): boolean {
  return (
    shown.sendAssetId === send.assetId &&
    shown.receiveAssetId === receive.assetId &&
    isSameAmount(send.atomic, shown.sendAtomic)
  );
}
