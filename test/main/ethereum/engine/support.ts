// Wallets of the engine as the application opens them, on a real node that the tests of a file share.
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { randomUUID } from "node:crypto";
import path from "node:path";
import { after, afterEach } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { EthereumState, EthereumToken } from "../../../../app/contract/records/ethereum.js";
import { close, getEthereumState, open } from "../../../../app/main/ethereum/engine/index.js";
import type { OpenOptions } from "../../../../app/main/ethereum/engine/open.js";
import { startEthereum } from "../../../../peers/ethereum/index.js";

export const PASSWORD = "correct horse";
export const ETHER = 10n ** 18n;

export const ethereum = await startEthereum({ endpoints: 2 });
type Endpoint = (typeof ethereum.endpoints)[number];
export const endpointPair = ethereum.endpoints as [Endpoint, Endpoint];
export const { USDT, DAI } = ethereum.tokens;
export const TOKENS: EthereumToken[] = [USDT, DAI];
afterEach(() => {
  close();
  setIndexed(true);
  for (const { behaviour } of ethereum.endpoints) {
    for (const key of Object.keys(behaviour)) delete behaviour[key as keyof typeof behaviour];
  }
});
after(() => ethereum.stop());

/** Decides whether the history's indexer answers, until the end of the test. */
export function setIndexed(isIndexed: boolean): void {
  const { answers } = ethereum.services.behaviour;
  for (const route of ["/eth/txs", "/eth/token-txs"]) {
    if (isIndexed) delete answers[route];
    else answers[route] = 503;
  }
}

export const newFile = () => path.join(dataFolder, `${randomUUID()}.ethw`);
/** A new address without an owner. */
export const newPayee = () => `0x${randomUUID().replaceAll("-", "").padEnd(40, "0")}`;

export function openWallet(walletFile: string, options: Partial<OpenOptions> = {}) {
  return open({
    walletFile,
    password: PASSWORD,
    endpointsFor: () => ethereum.endpoints.map(({ url }) => url),
    tokensFor: () => TOKENS,
    proxyBase: ethereum.services.url,
    authorize: () => {},
    ...options,
  });
}

/** An open wallet with ether on its first account. */
export async function openFunded({ wei = ETHER, accounts = 1, usdt = 0n } = {}) {
  const wallet = ethereum.createWallet(newFile(), PASSWORD, { accounts });
  await ethereum.fund(wallet.address, wei);
  if (usdt > 0n) await ethereum.fund(wallet.address, usdt, USDT.address);
  await ethereum.mine();
  openWallet(wallet.file);
  return wallet;
}

/** Returns the first state for which this is true. */
export async function until(isReached: (state: EthereumState) => unknown): Promise<EthereumState> {
  for (const end = Date.now() + 20_000; ; await sleep(5)) {
    const state = getEthereumState();
    if (isReached(state)) return state;
    assert.ok(Date.now() < end, `never came about: ${isReached.toString()}`);
  }
}
