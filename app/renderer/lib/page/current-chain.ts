import { type Chain, CHAINS, toChain } from "../../../contract/networks.js";

/** The network whose page this is. */
export function currentChain(): Chain {
  return toChain(document.documentElement.dataset.chain);
}

/** The page's own network first, the others in the order in which they are offered. */
export function chainsFromHere(): Chain[] {
  const own = currentChain();
  return [own, ...CHAINS.filter((chain) => chain !== own)];
}
