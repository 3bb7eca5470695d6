// The asset that a payment code asks for. Only tokens that the wallet knows can be sent, because their decimals
// are needed to read the code's amount.
import type { TokenBalance } from "../../../contract/records/ethereum.js";
import type { ParsedPaymentRequest } from "../../lib/payment-request/index.js";
import type { RequestedAsset } from "../../lib/send/requested-payment.js";
import { isBalanceKnown } from "../balances/balances.js";
import { describeAsset, findToken } from "./asset.js";

/** `token` is null for ether. */
type FoundAsset = RequestedAsset & { token: TokenBalance | null };

const TOKENS_UNKNOWN_TEXT =
  "This code asks for a token, and the wallet is still reading which tokens it has. Try the code again in a moment.";

/** Returns null for a code that contains only an address. */
export function findRequestedAsset({
  assetId,
  amount,
  atomicAmount,
}: ParsedPaymentRequest): FoundAsset | { error: string } | null {
  if (!assetId) return amount ? toFound(null) : null;
  const contract = assetId.replace(/^ethereum:/, "");
  const token = findToken(contract);
  if (token) return toFound(token);
  if (!isBalanceKnown()) return { error: TOKENS_UNKNOWN_TEXT };
  const asked = atomicAmount ? `a token (${atomicAmount} of its smallest units)` : "a token";
  return {
    error: `This code asks for ${asked}, which isn't in your token list. Add the token ${contract} on the Account view, then use the code again.`,
  };
}

function toFound(token: TokenBalance | null): FoundAsset {
  const { ticker, decimalPoint } = describeAsset(token);
  return { token, ticker, decimalPoint };
}
