/*
 * Sends rescan requests for a Zano wallet and checks what remains when the scan succeeds, fails,
 * loses its node, crashes or is ended by quitting. The tests get a wallet and a network from
 * prepareZanoPage, and several of them slow the scan down or break it through that network. They
 * then watch the progress events caught by one window mock, the wallet file, or the record that
 * findPendingFullScan returns. The mock is shared, so tests that wait for a scan to begin must
 * first reset its calls.
 */
import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { mock, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { RescanProgress } from "../../../../app/contract/records/zano.js";
import { setConfig } from "../../../../app/main/config/config.js";
import { init } from "../../../../app/main/ipc/index.js";
import { withTimeLimit } from "../../../../app/main/time-limit.js";
import {
  findPendingFullScan,
  markPendingFullScan,
} from "../../../../app/main/wallets/pending-full-scans.js";
import { engine } from "../../../../app/main/zano/engine.js";
import type { DesktopWindow } from "../../../../app/shell/index.js";
import { fillDisk } from "../../../support/full-disk.js";
import { request } from "../../../support/request.js";

/**
 * The module hands this window over once, before the tests run, so events from different tests
 * collect in the same list. The cast lets an object with two members pass for a whole window.
 */
const send = mock.fn<DesktopWindow["send"]>();
init({ isDestroyed: () => false, send } as unknown as DesktopWindow);

test("a rescan replaces the open wallet's program", async (t) => {
  const { wallet, network, confirm } = await prepareZanoPage(t);
  network.mine(20, wallet.address);
  await request("simplewallet:start", wallet);
  // The refusal has to come before the open wallet is touched, which is why its program must still
  // be running afterwards.
  await assert.rejects(request("wallet:rescan", wallet), /^Error: authorization_required/);
  const status = async () => (await request("simplewallet:state")).status;
  assert.equal(await status(), "running");

  // After this the same request goes through. The other tests turn spendConfirm off instead.
  await confirm();
  // Longer than the pause between two progress reports.
  network.misbehave(wallet.address, { scanMs: 1500 });
  const rescan = request("wallet:rescan", wallet);
  // The start below must fall inside the rescan, so wait until the open wallet's program has given
  // way to it. The scan of 1.5 seconds leaves time for that.
  while ((await status()) === "running") await sleep(5);
  await assert.rejects(request("simplewallet:start", wallet), /^Error: This wallet is being resc/);
  assert.match((await rescan).output, /resync completed/);
  assert.equal(await status(), "stopped");
  const reports = send.mock.calls.filter(
    ({ arguments: [channel] }) => channel === "wallet:rescanProgress",
  );
  // The last report must have come close to the end, above 90 percent, yet may not claim 100.
  const progress = reports.at(-1)!.arguments[1] as RescanProgress;
  assert.equal(progress.target, network.height());
  assert.ok(progress.transferCount > 0 && progress.pct! > 90 && progress.pct! <= 99);
  assert.ok((await request("simplewallet:start", wallet)).ok);
});

test("a rescan that fails says why", async (t) => {
  const { wallet } = await prepareZanoPage(t);
  setConfig({ spendConfirm: false });
  // Both wrong passwords are also words of the program's own “invalid password” message, and
  // neither may change what the user is told.
  for (const password of ["invalid", "password"]) {
    await assert.rejects(request("wallet:rescan", { ...wallet, password }), {
      message: "Could not open the wallet for rescanning. Check your password and try again.",
    });
  }
  // The password is right here, so the failure lies with the node's address and has to be
  // explained differently.
  await assert.rejects(request("wallet:rescan", { ...wallet, daemonAddress: "127.0.0.1:1" }), {
    message: "The rescan did not finish. Check that the node is reachable, then try again.",
  });
});

test("a rescan that loses its node leaves the wallet as it was", async (t) => {
  const { wallet, network } = await prepareZanoPage(t);
  setConfig({ spendConfirm: false });
  network.mine(20, wallet.address);
  const before = readFileSync(wallet.walletFile);
  // Reports from the first test are still in the mock. Left there, they could make hasBegun true
  // at once, and the node would go down before this scan had started.
  send.mock.resetCalls();
  network.misbehave(wallet.address, { scanMs: 1500 });
  const rescan = request("wallet:rescan", wallet);
  // Attached before the polling, so that an early failure is not an unhandled rejection.
  const failure = assert.rejects(rescan, /^Error: The rescan did not finish/);
  // A report whose height is missing or 0 doesn't count, because the node should fail in the
  // middle of the scan.
  const hasBegun = () =>
    send.mock.calls.some(({ arguments: [, progress] }) => (progress as RescanProgress).height);
  while (!hasBegun()) await sleep(5);
  network.troubleNode("down");
  await failure;
  assert.deepEqual(readFileSync(wallet.walletFile), before);
});

test("a rescan that couldn't be saved doesn't begin", async (t) => {
  const { wallet } = await prepareZanoPage(t);
  setConfig({ spendConfirm: false });
  const free = fillDisk(t);
  const rescan = request("wallet:rescan", wallet);
  await assert.rejects(rescan, {
    message: "The disk is full. Free some space, and then try again.",
  });
  // A refused rescan must not leave the wallet marked as waiting for one.
  assert.equal(findPendingFullScan({ chain: "zano", walletFile: wallet.walletFile }), null);
  free();
  assert.match((await request("wallet:rescan", wallet)).output, /resync completed/);
});

test("a rescan is pending until the program has saved the wallet that it read", async (t) => {
  const { wallet, network } = await prepareZanoPage(t);
  setConfig({ spendConfirm: false });
  const { walletFile } = wallet;
  // Serves both to look the record up and as the record expected after a crash.
  const pending = { chain: "zano", walletFile, startedAt: 0, isUnchanged: true } as const;
  // The record has to outlast the scan as well as the save. Clearing it when the scan ends would
  // pass the first case and fail the second.
  for (const crash of [{ crashInScan: true }, { crashInSave: true }]) {
    network.misbehave(wallet.address, crash);
    await assert.rejects(request("wallet:rescan", wallet), /^Error: The rescan did not finish/);
    assert.deepEqual(findPendingFullScan(pending), pending);
  }
  // A restored wallet goes on with its first scan, whatever becomes of the rescan.
  const restored = { chain: "zano", walletFile, startedAt: 7 } as const;
  // The network still crashes in the save, from the loop's last round, so the next rescan fails
  // too. It must leave startedAt at 7 and not put its own 0 there.
  markPendingFullScan(restored);
  await assert.rejects(request("wallet:rescan", wallet));
  assert.deepEqual(findPendingFullScan(pending), restored);

  // Without settings the network behaves again, and a rescan that completes removes even the
  // restored wallet's record.
  network.misbehave(wallet.address);
  await request("wallet:rescan", wallet);
  assert.equal(findPendingFullScan(pending), null);
});

// The last one, because the wallet program's module doesn't leave its state of quitting.
test("a rescan holds up neither another wallet nor the quit, which ends it", async (t) => {
  const { wallet, network } = await prepareZanoPage(t);
  setConfig({ spendConfirm: false });
  const other = network.createWallet(`${wallet.walletFile}.other.zan`, "password");
  // A scan of a minute outlasts the limits below, 15 + 5 + 2 seconds, so it can't end by itself
  // and hide a delay.
  network.misbehave(wallet.address, { scanMs: 60_000 });
  send.mock.resetCalls();
  const rescan = assert.rejects(request("wallet:rescan", wallet));
  const hasBegun = () =>
    send.mock.calls.some(({ arguments: [channel] }) => channel === "wallet:rescanProgress");
  while (!hasBegun()) await sleep(5);
  const start = request("simplewallet:start", { walletFile: other.file, password: "password" });
  assert.ok((await withTimeLimit(start, 15_000)).ok);

  await withTimeLimit(engine.close({ isQuit: true }), 5_000);
  // This promise comes from assert.rejects, so it is fulfilled only once the quit has made the
  // rescan fail.
  await withTimeLimit(rescan, 2_000);
  const pending = findPendingFullScan({ chain: "zano", walletFile: wallet.walletFile });
  assert.equal(pending?.isUnchanged, true);
});
