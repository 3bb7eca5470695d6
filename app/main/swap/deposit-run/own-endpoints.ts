import { loadNetwork } from "../../wallets/engines.js";
import type { OwnEndpoints } from "../deposits/read-node.js";

let makeEndpoints: (() => Promise<OwnEndpoints>) | undefined;

/** The Ethereum wallet registers the endpoints that it would use on the main network. */
export function provideOwnEndpoints(make: () => Promise<OwnEndpoints>): void {
  makeEndpoints = make;
}

/** Works without an open wallet, and from any network's page. */
export async function loadOwnEndpoints(): Promise<OwnEndpoints> {
  await loadNetwork("ethereum");
  if (!makeEndpoints) throw new Error("The Ethereum wallet's endpoints are not available.");
  return makeEndpoints();
}
