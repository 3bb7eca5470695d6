import { state } from "./state.js";

/** Payment codes without a chain id mean this chain. */
export const MAINNET_ID = 1;

/** The id of the chain that the open wallet pays on. */
export function getChainId(): number {
  return state.lastEthState?.chainId ?? MAINNET_ID;
}
