/*
 * Tests how a wallet's pending full scan is kept in the configuration and cleared once the wallet
 * has caught up with the node. Both tests share one `config` in memory, so entries outlast a test
 * and each test needs wallet paths of its own. `openPage` builds a session without a browser, and
 * its `open` switches to another wallet and unlocks it.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { saveConfiguration } from "../../../../app/renderer/lib/page/configuration.js";
import { createSession } from "../../../../app/renderer/lib/session/session.js";
import { createPendingFullScan } from "../../../../app/renderer/lib/wallet-program/full-scan.js";

const config = { pendingFullScan: {} };

Object.assign(globalThis, {
  zano: {
    configGet: async () => config,
    onConfigChange() {},
    async configSet({ pendingFullScan }: typeof config) {
      // Merges by wallet file, so adding one scan keeps the others. A finished scan stays behind
      // as null instead of losing its key.
      Object.assign(config.pendingFullScan, pendingFullScan);
      return config;
    },
  },
});

const addScan = (walletFile: string, startedAt: number) =>
  saveConfiguration({
    pendingFullScan: { [walletFile]: { chain: "zano", walletFile, startedAt } },
  });

function openPage() {
  const state = { currentWalletFile: "" };
  const session = createSession(state);
  const scans = createPendingFullScan({
    chain: "zano",
    session,
    // Compares with the current file at the time of the call, so after `open` the scans of the
    // previous wallet no longer match.
    isOpenWallet: (walletFile) => walletFile === state.currentWalletFile,
    toleranceBlocks: 5,
  });
  function open(walletFile: string): void {
    state.currentWalletFile = walletFile;
    session.setSessionPassword("secret");
  }
  return { ...scans, open };
}

test("each wallet's pending scan counts as done within a few blocks of the node", async () => {
  const { finishPendingFullScan, open } = openPage();
  const finish = (walletHeight: number) =>
    finishPendingFullScan({ walletHeight, daemonHeight: 1000 });
  await addScan("/w/one", 7);
  await addScan("/w/two", 8);
  open("/w/read");
  // This wallet has no pending scan, so even full height finishes nothing, and the two scans of
  // other wallets stay as they are.
  assert.equal(await finish(1000), false);
  open("/w/one");
  // With the node at 1000 and a tolerance of 5 blocks, 994 is one block short and 995 is enough.
  // The second call at 995 gives false because the first has cleared the entry.
  assert.equal(await finish(994), false);
  assert.equal(await finish(995), true);
  assert.equal(await finish(995), false);
  const two = { chain: "zano", walletFile: "/w/two", startedAt: 8 };
  assert.deepEqual(config.pendingFullScan, { "/w/one": null, "/w/two": two });
  open("/w/two");
  assert.equal(await finish(1000), true);
});

test("a rescan that was never started isn't done when the wallet catches up", async () => {
  const { finishPendingFullScan, findDueRescan, open } = openPage();
  const caughtUp = { walletHeight: 1000, daemonHeight: 1000 };
  open("/w/savings");
  // A `startedAt` of 0 marks a rescan that is still to be started: it is due, and a wallet at full
  // height doesn't finish it. Once the start time is 9, it is no longer due and can be finished.
  await addScan("/w/savings", 0);
  assert.equal(await finishPendingFullScan(caughtUp), false);
  assert.equal((await findDueRescan())?.walletFile, "/w/savings");
  await addScan("/w/savings", 9);
  assert.equal(await findDueRescan(), null);
  assert.equal(await finishPendingFullScan(caughtUp), true);
});
