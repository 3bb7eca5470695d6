/*
 * Checks what the sync monitor publishes when wallets open and close, when a restore was
 * interrupted and when the computer wakes. It runs in real time against a stub program. The state
 * and the open-wallet flag are shared by the tests, so each one stops the monitor when it ends.
 */
import { createStub } from "./stub-program.js";
import assert from "node:assert/strict";
import { once } from "node:events";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { setConfig } from "../../../../app/main/config/config.js";
import { getMoneroState } from "../../../../app/main/monero/state.js";
import { markPendingFullScan } from "../../../../app/main/wallets/pending-full-scans.js";
import { startSyncMonitor, stopSyncMonitor } from "../../../../app/main/monero/sync/monitor.js";
import { handleSystemResume } from "../../../../app/main/monero/sync/wake.js";
import {
  isWalletOpen,
  noteWalletClosed,
  noteWalletOpened,
} from "../../../../app/main/monero/sync/wallet-open.js";

async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await sleep(5);
}

test("asks a wallet as soon as it opens, and never takes its answer for the next one's", async (t) => {
  const stub = await createStub(t);
  t.after(stopSyncMonitor);
  startSyncMonitor(stub.program);
  await sleep(50);
  // `calls` records requests to the wallet and to the node, so an empty list shows that neither is
  // asked before a wallet opens.
  assert.deepEqual([stub.calls, isWalletOpen()], [[], false]);

  noteWalletOpened();
  await until(() => getMoneroState().walletHeight === 1000);
  // From here the stub holds its requests open, so the test decides when an answer arrives.
  stub.wallet = "reading";
  noteWalletClosed();
  assert.equal(getMoneroState().walletHeight, null);

  noteWalletOpened();
  await until(() => stub.held.size > 0);
  // This request was made for the wallet that closes next. Its height of 500 arrives when another
  // wallet is open, and must be dropped.
  const [late] = stub.held;
  noteWalletClosed();
  noteWalletOpened();
  late!.end('{"result":{"height":500}}');
  await sleep(50);
  assert.equal(getMoneroState().walletHeight, null);
  assert.equal(isWalletOpen(), true);
  stopSyncMonitor();
  assert.equal(isWalletOpen(), false);
});

test("an interrupted restore is shown as a scan from the start, and only for its own wallet", async (t) => {
  const stub = await createStub(t);
  t.after(() => {
    stopSyncMonitor();
    setConfig({ monero: { lastWalletPath: "" } });
  });
  const walletFile = "/wallets/savings";
  markPendingFullScan({ chain: "monero", walletFile, startedAt: 1 });
  // The first path is the marked file written differently, so a plain comparison of strings would
  // miss it.
  for (const [lastWalletPath, isScanning] of [
    [`/wallets/../wallets/savings`, true],
    ["/wallets/other", false],
  ] as const) {
    setConfig({ monero: { lastWalletPath } });
    startSyncMonitor(stub.program);
    // Nothing is awaited after the start, so the flags must come from the pending mark and not
    // from a reply.
    const state = getMoneroState();
    assert.deepEqual([state.isScanning, state.scanIsFullScan], [isScanning, isScanning]);
  }
});

test("a program that died while the computer slept is reported when it wakes", async (t) => {
  const { program } = await createStub(t);
  t.after(stopSyncMonitor);
  startSyncMonitor(program);
  noteWalletOpened();
  await until(() => getMoneroState().walletHeight === 1000);
  handleSystemResume();
  assert.equal(getMoneroState().status, "running");
  program.child.kill();
  // `kill` just sends a signal; the child counts as ended once "exit" has fired.
  await once(program.child, "exit");
  handleSystemResume();
  const { status, rpcUrl, walletHeight } = getMoneroState();
  assert.deepEqual([status, rpcUrl, walletHeight], ["stopped", null, null]);
  assert.equal(isWalletOpen(), false);
});
