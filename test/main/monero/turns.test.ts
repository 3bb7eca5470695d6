/*
 * Checks that work on the wallet program takes turns, and that a running scan can be interrupted
 * for it. The first test records the order of plain steps. The second slows down and then blocks a
 * local node, closes the wallet in the middle of a scan, and opens it again to see what was kept.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { getLiveProgram } from "../../../app/main/monero/running-program.js";
import { startMoneroWalletRpc } from "../../../app/main/monero/program/start.js";
import { stopMoneroWalletRpc } from "../../../app/main/monero/program/stop.js";
import { walletRpcCall } from "../../../app/main/monero/rpc/calls.js";
import { inTurn, pauseScan } from "../../../app/main/monero/turns.js";
import { moneroIsMissing, startMonero } from "../../../peers/monero/index.js";
import { dataFolder } from "../../support/data-folder.js";

const SKIPPED = { skip: moneroIsMissing };

async function call<Result>(method: string, params: object = {}): Promise<Result> {
  return (await walletRpcCall({ method, params, timeoutMs: 30_000 })).result as Result;
}

test("runs one piece of work after another, even after one that failed", async () => {
  const steps: string[] = [];
  // The pause between the two steps would let other work slip in if two pieces ran at once.
  const work = (name: string) => async () => {
    steps.push(`${name} begins`);
    await delay(5);
    steps.push(`${name} ends`);
  };
  // The error must reach the caller of this piece and still let the queue go on.
  const failing = inTurn(async () => {
    await work("first")();
    throw new Error("refused");
  });
  // `pauseScan` is used here inside a turn. If it waited for a turn of its own, the two would wait
  // for each other forever.
  const nested = inTurn(() => pauseScan(work("second")));
  const last = inTurn(work("third"));
  await assert.rejects(failing, /refused/);
  await Promise.all([nested, last]);
  assert.deepEqual(steps, [
    ...["first begins", "first ends"],
    ...["second begins", "second ends"],
    ...["third begins", "third ends"],
  ]);
});

test("stops a scan at once, and keeps all that it has read", SKIPPED, async (t) => {
  const network = await startMonero();
  t.after(() => network.stop());
  const { behaviour } = network.endpoint;
  await startMoneroWalletRpc(network.launchIn(path.join(dataFolder, "wallets")));
  t.after(() => stopMoneroWalletRpc());
  const { link } = getLiveProgram()!;
  const wallet = { filename: "restored", password: "password" };
  const { seed } = network.addWallet("alice", path.join(dataFolder, "other"));
  await call("restore_deterministic_wallet", { ...wallet, seed });

  behaviour.blocksPerReply = 20;
  behaviour.delaysMs = { "/getblocks.bin": 200 };
  // The check is attached before the scan is stopped, so the rejection is handled whenever it
  // comes.
  const scan = assert.rejects(call("refresh"), /no connection to daemon/);
  // The height is null until the link has seen blocks, which counts as zero here.
  while ((link.readHeight() ?? 0) < 40) await delay(5);
  // The node now leaves block requests hanging. Half a second outlasts the 200 ms delay of a reply
  // already under way, so the scan is truly stuck when the pause begins.
  behaviour.failing = { "/getblocks.bin": "hangs" };
  await delay(500);
  const startedAt = performance.now();
  await pauseScan(() => call("close_wallet"));
  // The wallet has to close without waiting for the node, which won't answer.
  assert.ok(performance.now() - startedAt < 20_000);
  await scan;

  // Otherwise the program would continue the scan as soon as the wallet is open.
  behaviour.failing = { "/getblocks.bin": "resets" };
  await call("open_wallet", wallet);
  const { height } = await call<{ height: number }>("get_height");
  behaviour.failing = {};
  // At least 40 shows that the blocks read before the pause were saved; less than 80 shows that
  // the scan was cut short.
  assert.ok(height >= 40 && height < 80, `was at ${height}`);
  // The program's connection is still usable.
  await call("refresh");
  // The link follows the program's blocks again after the pause, up to the node's own height.
  assert.equal(link.readHeight(), (await network.rpc<{ height: number }>("get_info")).height);
});
