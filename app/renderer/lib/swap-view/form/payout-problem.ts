// Why a swap can't pay out, or refund a deposit, to what the user typed.
import { isValidBitcoinAddress } from "../../../../contract/coin-address.js";
import { validateAddress } from "../../../../contract/ethereum-address.js";
import { decodeMoneroAddress } from "../../../../contract/monero-address.js";
import { type Chain, chainForNetwork, CHAINS, NETWORKS } from "../../../../contract/networks.js";
import { isPayableAddress, ZANO_ALIAS_RE } from "../../../../contract/zano-recipient.js";
import { EVM_NETWORKS } from "../../payment-request/evm-chains.js";
import {
  checkScanForField,
  describeForeignAddress,
  networkName,
  parsePaymentRequest,
} from "../../payment-request/index.js";
import type { SwapAsset } from "../../swap/swap-assets.js";
import { findTokenAt } from "../../swap/token-contracts.js";

/** No other network has shorter addresses. */
const MIN_ADDRESS_CHARS = 10;
/** On these networks, a name such as "@alice" or "bob.near" can be paid like an address. */
const NETWORKS_WITH_NAMES = ["ZANO", "NEAR"];
/** Such as "vitalik.eth". No address ends like this. */
const DOMAIN_NAME = /^[^:/?]+\.[a-z]+$/i;
/** On other networks, a valid address may look like one of Bitcoin's. */
const TOLD_APART = [...CHAINS.map((chain) => NETWORKS[chain].ticker), "TRX"];

/** The checks of each network's Send form. */
const IS_VALID: Readonly<Record<Chain, (address: string) => boolean>> = {
  zano: (address) => isPayableAddress(address) || isZanoAlias(address),
  monero: (address) => decodeMoneroAddress(address) !== null,
  bitcoin: isValidBitcoinAddress,
  ethereum: (address) => validateAddress(address).ok,
};

/** Returns why a swap can't pay out to what the user typed, or "". */
export function describePayoutProblem(
  payout: { address: string; memo: string; isMemoWaived?: boolean },
  asset: SwapAsset,
): string {
  if (!payout.address.trim()) return "Enter your external destination address.";
  const lacksMemo = asset.memo && !payout.isMemoWaived && !payout.memo.trim();
  return (
    describeAddressProblem(payout.address, asset) ||
    (lacksMemo ? "Enter the memo / tag, or tick that none is needed." : "")
  );
}

/**
 * Returns why nothing can be paid to the address on the asset's network, or "". On networks that the wallet doesn't
 * know, the provider checks it.
 */
export function describeAddressProblem(typed: string, { network }: SwapAsset): string {
  const address = typed.trim();
  if (!NETWORKS_WITH_NAMES.includes(network)) {
    if (DOMAIN_NAME.test(address)) return "A swap can't pay to a name. Enter the address.";
    if (address.length < MIN_ADDRESS_CHARS) return "That doesn't look like a valid address.";
  }
  const request = parsePaymentRequest(address);
  const isCode = request.scheme !== null;
  const misfit =
    (isCode && checkScanForField(request, { network, kind: "swap" }).error) ||
    (TOLD_APART.includes(network) && describeForeignAddress(request, network));
  if (misfit) return misfit;

  const chain = EVM_NETWORKS.includes(network) ? "ethereum" : chainForNetwork(network);
  if (chain && !IS_VALID[chain](address)) {
    return `This isn't a valid ${networkName(network)} address. Check it, or copy it again.`;
  }
  const token = findTokenAt(address);
  if (!token) return "";
  return `This is the contract of ${token}, where the money is lost. Enter a wallet's address.`;
}

/** The provider looks it up. Without the at sign, capitals are a sign of an address that was cut off. */
const isZanoAlias = (text: string) =>
  ZANO_ALIAS_RE.test(text.startsWith("@") ? text.slice(1).toLowerCase() : text);
