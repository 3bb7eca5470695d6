// The chains on which Ethereum's addresses count. A code names one by its id (EIP-155), and what is paid on
// another one doesn't reach the recipient there.
const MAINNET = 1;

/** The ids of those that have a code in the swap catalogue. */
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

/** One address serves all of these. */
export const EVM_NETWORKS = [...CHAIN_IDS.keys()];

/** Says that an Ethereum code asks for a payment on another chain than the field's, or "". */
export function describeOtherChain(
  asked: number | null,
  { network = "", chainId }: { network?: string; chainId?: number },
): string {
  const own = chainId ?? CHAIN_IDS.get(network.toUpperCase());
  // A wallet's payment without a chain means the main one. A payout's address serves every chain.
  const wanted = asked ?? (chainId === undefined ? own : MAINNET);
  if (own === undefined || wanted === undefined || wanted === own) return "";
  return `This code asks for a payment on ${nameChain(wanted)}, but this field is for ${nameChain(own)}. Ask the recipient for another code.`;
}

function nameChain(id: number): string {
  return CHAIN_NAMES.get(id) ?? `another network (chain ${id})`;
}
