import { loadNetwork } from "../../wallets/engines.js";
import type { OwnEndpoints } from "../deposits/read-node.js";

let makeEndpoints: (() => Promise<OwnEndpoints>) | undefined;

/** The Ethereum wallet tells here which endpoints it would ask on the main network. */
export function provideOwnEndpoints(make: () => Promise<OwnEndpoints>): void {
  makeEndpoints = make;
}

/** No wallet has to be open, and any network's page may ask. */
export async function loadOwnEndpoints(): Promise<OwnEndpoints> {
  await loadNetwork("ethereum");
  if (!makeEndpoints) throw new Error("The Ethereum wallet's endpoints are not available.");
  return makeEndpoints();
}
