// What a bridge deposit needs outside the application: a real Ethereum node with the bridge's contracts, and the
// bridge's server. Import this before anything that registers requests.
import { readFileSync, rmSync } from "node:fs";
import { after, afterEach } from "node:test";
import type { BridgeStepEvent } from "../../app/contract/records/bridge-deposit.js";
import { STABLECOIN_SITE_URL } from "../../app/contract/build-settings.js";
import { setConfig } from "../../app/main/config/config.js";
import { bridgeDepositsPath } from "../../app/main/swap/deposit-run/deposit-records.js";
import { pages } from "../../app/main/window/pages.js";
import type { DesktopWindow } from "../../app/shell/index.js";
import { addBridge } from "../../peers/ethereum/bridge.js";
import { startEthereum } from "../../peers/ethereum/index.js";
import { createMarket } from "../../peers/stablecoin-bridge/estimate.js";
import { startStablecoinBridge } from "../../peers/stablecoin-bridge/index.js";
import { formatAddress } from "../../peers/zano-address.js";

export const ZANO_ADDRESS = formatAddress(new Uint8Array(64).fill(7));

export const ethereum = await startEthereum({ endpoints: 2 });
export const contracts = await addBridge(ethereum);
export const server = await startStablecoinBridge();
/** Every step that was sent to the page. */
export const steps: BridgeStepEvent[] = [];
/** Called with each step. */
export const page = { onStep(_step: BridgeStepEvent) {} };

const { fetch: askServer } = server;
const realFetch = fetch;
globalThis.fetch = (address, init) =>
  typeof address === "string" && address.startsWith(STABLECOIN_SITE_URL)
    ? askServer(address, init)
    : realFetch(address, init);

server.answers["/application-data"] = () => ({ payload: contracts.applicationData });
setConfig({ ...ethereum.settings, ethRpcUrl: ethereum.endpoints[0]!.url });
// Each transaction gets a block of its own.
await ethereum.rpc("evm_setAutomine", true);
pages.init({
  isDestroyed: () => false,
  send(channel: string, step: BridgeStepEvent) {
    if (!/step/i.test(channel)) return;
    steps.push(step);
    page.onStep(step);
  },
} as unknown as DesktopWindow);

afterEach(() => {
  steps.length = 0;
  page.onStep = () => {};
  Object.assign(server.market, createMarket());
  for (const route of Object.keys(server.failures)) delete server.failures[route];
  for (const { behaviour } of ethereum.endpoints) {
    for (const key of Object.keys(behaviour)) delete behaviour[key as keyof typeof behaviour];
  }
  rmSync(bridgeDepositsPath(), { recursive: true, force: true });
});
after(() => Promise.all([ethereum.stop(), server.stop()]));

/** The keys that the application has saved. */
export function readKeptKeys(): string[] {
  const entries = JSON.parse(readFileSync(bridgeDepositsPath(), "utf8")) as { uuid: string }[];
  return entries.map(({ uuid }) => uuid);
}
