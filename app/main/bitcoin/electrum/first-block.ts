// Tells Bitcoin's networks apart. On another network, every address is empty, so the wallet would show a
// balance of 0.
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { hash256, toDisplay } from "../raw-transaction.js";

const FIRST_BLOCKS: Readonly<Record<BitcoinNetwork, string>> = {
  mainnet: "000000000019d6689c085ae165831e934ff763ae46a2a6c172b3f1b60a8ce26f",
  testnet: "000000000933ea01ad0ee984209779baaec3ced90fa3f408719526f8d77f4943",
  testnet4: "00000000da84f2bafbbc53dee25a72ae507ff4914b867c565be350b0da8bf043",
  signet: "00000008819873e925422c1ff0f99f7cc9bbb232af63a077a480a3633bee1ef6",
};
/** Regtest, a developer's private chain. It may stand in for any network. */
const PRIVATE_FIRST_BLOCK = "0f9188f13cb7b2c71f2a335e3a4fc328bf5beb436012afca590b1a11466e2206";

export class OtherNetworkError extends Error {
  override readonly name = "OtherNetworkError";
}

/** Takes the header of a server's first block, in hex. */
export function assertNetwork(header: unknown, network: BitcoinNetwork): void {
  const id = toDisplay(hash256([Buffer.from(String(header), "hex")]));
  if (id === FIRST_BLOCKS[network] || id === PRIVATE_FIRST_BLOCK) return;
  throw new OtherNetworkError(`The server's first block isn't that of ${network}: ${id}`);
}
