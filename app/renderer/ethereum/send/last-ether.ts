// The fee of every payment is paid in ether, so tokens are stuck in an account that has none left.
import type { EthSendPreview } from "../../../contract/records/ethereum.js";
import { DEFAULT_FEE_TIER } from "../../lib/send/fee-cards.js";
import { describeStuckAssets } from "../../lib/send/stuck-assets.js";
import { isInUse, readSpendable, sortByValue } from "../balances/portfolio.js";
import { state } from "../state.js";
import { tokenName } from "../token-name.js";
import { TOKEN_TRANSFER_GAS, tierMaxFeeWei } from "./fees.js";

/** About the most that a token payment costs, or null while the fees aren't known. */
export function tokenFeeWei(): bigint | null {
  return tierMaxFeeWei(DEFAULT_FEE_TIER, TOKEN_TRANSFER_GAS);
}

export function holdsTokens(): boolean {
  return listHeldTokens().length > 0;
}

/** Warns that the account's tokens would be stuck with only `restWei` left, or returns "". */
export function describeLastEther(restWei: bigint): string {
  if (restWei > 0n && restWei >= (tokenFeeWei() ?? 0n)) return "";
  return describeStuckAssets(listHeldTokens(), "ETH");
}

/** Says the same about a planned payment. */
export function warnOfLastEther({ restWei }: Pick<EthSendPreview, "restWei">): string {
  return restWei === undefined ? "" : describeLastEther(BigInt(restWei));
}

function listHeldTokens(): string[] {
  return sortByValue(state.tokens.filter((token) => isInUse(token) && readSpendable(token))).map(
    tokenName,
  );
}
