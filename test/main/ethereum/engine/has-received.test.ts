import {
  DAI,
  endpointPair,
  ethereum,
  newFile,
  openWallet,
  PASSWORD,
  setIndexed,
  until,
  USDT,
} from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { hasReceived } from "../../../../app/main/ethereum/engine/index.js";

/** An open wallet with only USDT on its list. */
async function openEmpty() {
  const wallet = ethereum.createWallet(newFile(), PASSWORD, { accounts: 3 });
  openWallet(wallet.file, { tokensFor: () => [USDT] as never });
  await until(({ status }) => status === "running");
  return wallet;
}

test("a wallet counts as never used only if two hosts and the indexer say so", async () => {
  await openEmpty();
  assert.equal(await hasReceived(), false);
  setIndexed(false);
  assert.equal(await hasReceived(), null);
  setIndexed(true);
  endpointPair[1].behaviour.fails = { status: 502 };
  assert.equal(await hasReceived(), null);
});

test("every account and every token counts, also one that isn't on the list", async () => {
  for (const token of [undefined, USDT.address, DAI.address]) {
    const { addresses } = await openEmpty();
    await ethereum.fund(addresses[2]!, 1_000n, token);
    await ethereum.mine();
    assert.equal(await hasReceived(), true, token);
  }
});
