import { getConfig } from "../../config/config.js";
import { RpcManager } from "../../ethereum-rpc/manager.js";
import { loadNetwork } from "../../wallets/engines.js";
import { CHAIN_ID } from "../deposits/tokens.js";

let makeEndpoints: (() => Promise<RpcManager>) | undefined;

/** The Ethereum wallet registers the endpoints that it would use on the main network. */
export function provideOwnEndpoints(make: () => Promise<RpcManager>): void {
  makeEndpoints = make;
}

/**
 * The bridge's public node, with the wallet's own endpoints behind it. Works without an open wallet, and from any
 * network's page.
 */
export async function loadEndpoints(): Promise<RpcManager> {
  await loadNetwork("ethereum");
  if (!makeEndpoints) throw new Error("The Ethereum wallet's endpoints are not available.");
  const own = await makeEndpoints();
  const urls = [getConfig().ethRpcUrl.trim(), ...own.endpoints];
  const options = { endpoints: urls.filter((url) => URL.canParse(url)), expectChainId: CHAIN_ID };
  const manager = new RpcManager(options);
  // If every block looks old, this computer's clock may be wrong, so no endpoint is left out.
  return (await manager.findUpToDate()) ? manager : new RpcManager(options);
}
