import type { SwapAsset } from "../../swap/swap-assets.js";

/** Shorter texts are no address on any network. */
const MIN_ADDRESS_CHARS = 10;

/** Why a swap can't pay out to what the user typed, or "". The address itself is the provider's to judge. */
export function describePayoutProblem(
  payout: { address: string; memo: string },
  asset: SwapAsset,
): string {
  const address = payout.address.trim();
  if (!address) return "Enter your external destination address.";
  if (address.length < MIN_ADDRESS_CHARS) return "That doesn't look like a valid address.";
  const needsMemo = asset.memo && !payout.memo.trim();
  return needsMemo ? `This ${asset.ticker} destination requires a memo/tag.` : "";
}
