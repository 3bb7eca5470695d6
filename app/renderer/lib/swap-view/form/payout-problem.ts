import { CHAINS, NETWORKS } from "../../../../contract/networks.js";
import {
  checkScanForField,
  describeForeignAddress,
  parsePaymentRequest,
} from "../../payment-request/index.js";
import type { SwapAsset } from "../../swap/swap-assets.js";

/** No network has shorter addresses. */
const MIN_ADDRESS_CHARS = 10;
/** On other networks, a valid address may look like one of Bitcoin's. */
const TOLD_APART = [...CHAINS.map((chain) => NETWORKS[chain].ticker), "TRX"];

/** Returns why a payment code that is still in a field doesn't fit there, or "". */
export function describeCodeProblem(text: string, { network }: SwapAsset): string {
  const request = parsePaymentRequest(text);
  const isCode = request.scheme !== null;
  return (isCode && checkScanForField(request, { network, kind: "swap" }).error) || "";
}

/**
 * Returns why a swap can't pay out to what the user typed, or "". Everything else about an address is for the
 * provider to check.
 */
export function describePayoutProblem(
  payout: { address: string; memo: string; isMemoWaived?: boolean },
  asset: SwapAsset,
): string {
  const address = payout.address.trim();
  if (!address) return "Enter your external destination address.";
  if (address.length < MIN_ADDRESS_CHARS) return "That doesn't look like a valid address.";
  const codeProblem = describeCodeProblem(address, asset);
  if (codeProblem) return codeProblem;
  const isToldApart = TOLD_APART.includes(asset.network);
  const foreign =
    isToldApart && describeForeignAddress(parsePaymentRequest(address), asset.network);
  if (foreign) return foreign;
  const lacksMemo = asset.memo && !payout.isMemoWaived && !payout.memo.trim();
  return lacksMemo ? "Enter the memo / tag, or tick that none is needed." : "";
}
