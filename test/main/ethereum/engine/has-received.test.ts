/*
 * Asks hasReceived about fresh and funded wallets, where it answers true, false, or null as long
 * as it can't tell. A definite answer needs both a finished account search in the open session and
 * an indexer that responds, so the tests wait for the one and switch the other.
 */
import {
  DAI,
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
import { isSearchOver } from "../../../../app/main/ethereum/engine/find-accounts.js";
import { hasReceived } from "../../../../app/main/ethereum/engine/index.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";

test("a wallet counts as never used only once everything about it was read", async () => {
  openWallet(ethereum.createWallet(newFile(), PASSWORD).file);
  // Asked right after opening, before the account search is over, so the answer is unknown rather
  // than "never used".
  assert.equal(await hasReceived(), null);
  await until(() => isSearchOver(requireSession()));
  assert.equal(await hasReceived(), false);
  setIndexed(false);
  assert.equal(await hasReceived(), null);
});

test("an indexer that doesn't answer is left alone for a while", async () => {
  openWallet(ethereum.createWallet(newFile(), PASSWORD).file);
  const session = requireSession();
  await until(() => isSearchOver(session));
  setIndexed(false);
  assert.equal(await hasReceived(), null);
  setIndexed(true);
  assert.equal(await hasReceived(), null);
  // The indexer already works again above, but the answer stays null until the session's clock has
  // moved a minute on.
  Object.assign(session, { now: () => Date.now() + 60_000 });
  assert.equal(await hasReceived(), false);
});

test("every account and every token counts, also one that isn't on the list", async () => {
  for (const token of [undefined, USDT.address, DAI.address]) {
    const { file, addresses } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 3 });
    // The funds go to the third account, so a look at the first one alone would miss them. An
    // undefined token means ether.
    await ethereum.fund(addresses[2]!, 1_000n, token);
    await ethereum.mine();
    // With USDT as the whole list, DAI is the token that isn't on it.
    openWallet(file, { tokensFor: () => [{ ...USDT, name: "Tether" }] });
    await until(() => isSearchOver(requireSession()));
    assert.equal(await hasReceived(), true, token);
  }
});
