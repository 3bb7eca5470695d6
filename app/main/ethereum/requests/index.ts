/*
 * Hands the Ethereum request modules to the loader as import functions, and registers the bridge
 * deposits separately under `eth:bridge`. It also supplies a way to get a mainnet `RpcManager` for
 * deposits signed elsewhere.
 */
import { desktop } from "../../../shell/index.js";
import { RpcManager } from "../../ethereum-rpc/manager.js";
import { loadAreas } from "../../load-areas.js";
import { provideOwnEndpoints } from "../../swap/deposit-run/own-endpoints.js";
import { chainIdFor, ethereumRpcEndpointsFor, spareEndpointsFor } from "../rpc/endpoints.js";

await loadAreas("./ethereum/requests", {
  wallets: () => import("./wallets.js"),
  accounts: () => import("./accounts.js"),
  reads: () => import("./reads.js"),
  payments: () => import("./payments.js"),
  tokens: () => import("./tokens.js"),
});

desktop.requests.provide("eth:bridge", () => import("./bridge-deposits.js"));
// Deposits that an external wallet signs on another page use these endpoints, too.
provideOwnEndpoints(async () => {
  // Built anew on each call, so it takes the endpoints configured at that moment. If the
  // configured network is Sepolia, the user's own list is left out.
  const manager = new RpcManager({
    endpoints: ethereumRpcEndpointsFor("mainnet"),
    spares: spareEndpointsFor("mainnet"),
    expectChainId: chainIdFor("mainnet"),
  });
  await manager.findUpToDate();
  return manager;
});
