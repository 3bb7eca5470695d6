// Tells Bitcoin's networks apart, and Bitcoin from the coins that split off from it. On another network, every
// address is empty, so the wallet would show a balance of 0. A coin that split off has the same first block,
// addresses and earlier payments, so the wallet would show and spend that coin as BTC.
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { hash256, toDisplay } from "../raw-transaction.js";
import { readHeader } from "./block-header.js";

const FIRST_BLOCKS: Readonly<Record<BitcoinNetwork, string>> = {
  mainnet: "000000000019d6689c085ae165831e934ff763ae46a2a6c172b3f1b60a8ce26f",
  testnet: "000000000933ea01ad0ee984209779baaec3ced90fa3f408719526f8d77f4943",
  testnet4: "00000000da84f2bafbbc53dee25a72ae507ff4914b867c565be350b0da8bf043",
  signet: "00000008819873e925422c1ff0f99f7cc9bbb232af63a077a480a3633bee1ef6",
};
/** Regtest, a developer's private chain. It may stand in for any network. */
const PRIVATE_FIRST_BLOCK = "0f9188f13cb7b2c71f2a335e3a4fc328bf5beb436012afca590b1a11466e2206";

/**
 * A tenth of Bitcoin's difficulty at the end of 2026. The coins that split off have few miners or another kind of work.
 * If Bitcoin's own difficulty ever comes near this, it must be lowered, or the wallet finds no server.
 */
const MIN_DIFFICULTY = 1e13;
/** The highest hash that a block may have at a difficulty of 1. */
const EASIEST_TARGET = 2 ** 224;

export class OtherNetworkError extends Error {
  override readonly name = "OtherNetworkError";
}

/** Takes the header of a server's first block, in hex. Returns whether the server belongs to a private chain. */
export function assertNetwork(firstHeader: unknown, network: BitcoinNetwork): boolean {
  const id = toDisplay(hash256([Buffer.from(String(firstHeader), "hex")]));
  if (id === PRIVATE_FIRST_BLOCK) return true;
  if (id === FIRST_BLOCKS[network]) return false;
  throw new OtherNetworkError(`The server's first block isn't that of ${network}: ${id}`);
}

/** Takes a server's newest block, as it answers or reports it. */
export function assertBitcoinsWork(newest: unknown): void {
  const header = readHeader((newest as { hex?: unknown } | null | undefined)?.hex);
  // The target counts as well: with luck, an easy block has a low hash, too.
  const hasWork = header && header.hash <= header.target;
  if (hasWork && header.target <= EASIEST_TARGET / MIN_DIFFICULTY) return;
  throw new OtherNetworkError("The server's newest block took too little work for Bitcoin");
}
