// The asset that a payment code asks for.
import { ZANO_ASSET_ID, ZANO_ASSETS } from "../../../contract/zano-assets.js";
import type { ParsedPaymentRequest } from "../../lib/payment-request/index.js";
import type { RequestedAsset } from "../../lib/send/requested-payment.js";
import { areBalancesKnown, describeAsset, PLAIN_TICKER } from "../wallet/balances/holdings.js";

/** The code's author chose this text, too. */
const PLAIN_AMOUNT = /^[\d.]{1,40}$/;
const BALANCES_UNKNOWN_TEXT =
  "This code asks for an asset, and the wallet is still reading which ones it has. Try the code again in a moment.";

/** Returns null for a code that contains only an address. */
export function findRequestedAsset(
  request: ParsedPaymentRequest,
): (RequestedAsset & { assetId: string }) | { error: string } | null {
  const { assetId, assetTicker, amount } = request;
  if (!assetId && !assetTicker && !amount) return null;
  const id = assetId ?? (assetTicker ? findByTicker(assetTicker) : ZANO_ASSET_ID);
  const { ticker, decimalPoint } = describeAsset(id);
  if (decimalPoint !== undefined) return { assetId: id, ticker, decimalPoint };
  if (!areBalancesKnown()) return { error: BALANCES_UNKNOWN_TEXT };
  return {
    error: `This code asks for ${describeUnheld(request)}, which this wallet doesn't hold. Ask the recipient for a code with an asset that you have.`,
  };
}

/** Searches only the wallet's own list, because anyone can give an asset any ticker. */
function findByTicker(wanted: string): string {
  const isWanted = ({ ticker }: { ticker: string }) =>
    ticker.toUpperCase() === wanted.toUpperCase();
  return ZANO_ASSETS.find(isWanted)?.id ?? "";
}

function describeUnheld({ assetId, assetTicker, amount }: ParsedPaymentRequest): string {
  const figure = amount && PLAIN_AMOUNT.test(amount) ? `${amount} ` : "";
  if (assetTicker && PLAIN_TICKER.test(assetTicker)) return figure + assetTicker;
  return `${figure && `${figure}of `}${assetId ? `the asset ${assetId}` : "an unknown asset"}`;
}
