import { after, afterEach } from "node:test";
import type { SwapSide } from "../../../../app/contract/records/swap.js";
import { createBridgeParts } from "../../../../app/main/swap/bridge/parts.js";
import { createStablecoinBridge } from "../../../../app/main/swap/bridge/stablecoin-bridge.js";
import { createMarket } from "../../../../peers/stablecoin-bridge/estimate.js";
import { startStablecoinBridge } from "../../../../peers/stablecoin-bridge/index.js";

/** The stand-in for one test file. Each test finds it in its initial state. */
export async function openStandIn() {
  const standIn = await startStablecoinBridge();
  // Copied before any test replaces an answer, so that the hook can put the original functions
  // back.
  const answers = { ...standIn.answers };
  // Time stands still until a test adds to it, so expiry can be checked without waiting.
  const clock = { at: 1e12 };
  const options = { fetchImpl: standIn.fetch, now: () => clock.at };
  after(() => standIn.stop());
  afterEach(() => {
    for (const route of Object.keys(standIn.failures)) delete standIn.failures[route];
    Object.assign(standIn.answers, answers);
    Object.assign(standIn.market, createMarket());
    standIn.requests.length = 0;
  });
  return {
    ...standIn,
    clock,
    options,
    /** The application's side, before it has made any request. */
    connect: () => createStablecoinBridge(options),
    connectParts: () => createBridgeParts(options),
    countRequests: (route: string) =>
      standIn.requests.filter((request) => request.route === route).length,
  };
}

/** A request for "QUSD/ZANO USDC/ETH". */
export function wish(pair: string, amount: number, side: SwapSide = "send") {
  // Splitting at spaces and slashes gives the four names in order. Their case is left as given, so
  // tests can pass lower case on purpose.
  const [coinFrom, networkFrom, coinTo, networkTo] = pair.split(/[ /]/) as [
    string,
    string,
    string,
    string,
  ];
  return { coinFrom, networkFrom, coinTo, networkTo, amount, side, bridgeSigning: "native" };
}
