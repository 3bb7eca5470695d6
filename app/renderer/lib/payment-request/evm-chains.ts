// The chains that use Ethereum addresses. A code names its chain by id (EIP-155), and a payment on any
// other chain doesn't reach the recipient there.
const MAINNET = 1;

/** The ids of the chains that have a code in the swap catalogue. */
const CHAIN_IDS = new Map([
  ["ETH", MAINNET],
  ["BSC", 56],
  ["MATIC", 137],
  ["AVAXC", 43_114],
]);

const CHAIN_NAMES = new Map([
  [MAINNET, "Ethereum"],
  [10, "Optimism"],
  [56, "BNB Smart Chain"],
  [100, "Gnosis"],
  [137, "Polygon"],
  [8_453, "Base"],
  [42_161, "Arbitrum"],
  [43_114, "Avalanche C-Chain"],
  [11_155_111, "the Sepolia test network"],
]);

/** The same address works on all of these. */
export const EVM_NETWORKS = [...CHAIN_IDS.keys()];

/** Says that an Ethereum code is for another chain than the field, or returns "". */
export function describeOtherChain(
  asked: number | null,
  { network = "", chainId }: { network?: string; chainId?: number },
): string {
  const own = chainId ?? CHAIN_IDS.get(network.toUpperCase());
  // For a wallet's payment, a code without a chain means mainnet. A payout address works on every chain.
  const wanted = asked ?? (chainId === undefined ? own : MAINNET);
  if (own === undefined || wanted === undefined || wanted === own) return "";
  return `This code asks for a payment on ${nameChain(wanted)}, but this field is for ${nameChain(own)}. Ask the recipient for another code.`;
}

function nameChain(id: number): string {
  return CHAIN_NAMES.get(id) ?? `another network (chain ${id})`;
}
