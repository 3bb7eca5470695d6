import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { saveConfiguration } from "../../../../app/renderer/lib/page/configuration.js";
import { createPendingFullScan } from "../../../../app/renderer/lib/wallet-program/full-scan.js";

const WALLET = "/w/savings";
const config: { pendingFullScan: object | null } = { pendingFullScan: null };

Object.assign(globalThis, {
  zano: {
    configGet: async () => config,
    onConfigChange() {},
    configSet: async (change: object) => Object.assign(config, change),
  },
});

test("an owed scan names its first block, and ends within a few blocks of the node", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 7 });
  const { markPendingFullScan, finishPendingFullScan } = createPendingFullScan({
    chain: "monero",
    isUnlocked: () => true,
    isOpenWallet: (walletFile) => walletFile === WALLET,
    toleranceBlocks: 5,
  });
  const owed = { chain: "monero", walletFile: WALLET, startedAt: 7 };
  await markPendingFullScan(WALLET, 0);
  assert.deepEqual(config.pendingFullScan, owed);
  await markPendingFullScan(WALLET, 900);
  assert.deepEqual(config.pendingFullScan, { ...owed, startHeight: 900 });

  assert.equal(await finishPendingFullScan({ walletHeight: 994, daemonHeight: 1000 }), false);
  assert.equal(await finishPendingFullScan({ walletHeight: 995, daemonHeight: 1000 }), true);
  assert.equal(config.pendingFullScan, null);
});

test("a rescan that nobody has begun isn't over when the wallet catches up", async () => {
  const { finishPendingFullScan, isRescanNeeded, markPendingFullScan } = createPendingFullScan({
    chain: "zano",
    isUnlocked: () => true,
    isOpenWallet: (walletFile) => walletFile === WALLET,
  });
  const caughtUp = { walletHeight: 1000, daemonHeight: 1000 };
  await saveConfiguration({ pendingFullScan: { chain: "zano", walletFile: WALLET, startedAt: 0 } });
  assert.equal(await finishPendingFullScan(caughtUp), false);
  assert.equal(await isRescanNeeded(), true);
  await markPendingFullScan(WALLET);
  assert.equal(await isRescanNeeded(), false);
  assert.equal(await finishPendingFullScan(caughtUp), true);
});
