import { dataFolder } from "../../../support/data-folder.js";
import { pretendMacProcessorTime } from "../../../support/mac-processor-time.js";
import assert from "node:assert/strict";
import path from "node:path";
import { after, afterEach, before, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { getLiveProgram } from "../../../../app/main/monero/running-program.js";
import { startMoneroWalletRpc } from "../../../../app/main/monero/program/start.js";
import { stopMoneroWalletRpc } from "../../../../app/main/monero/program/stop.js";
import { walletRpcCall } from "../../../../app/main/monero/rpc/calls.js";
import { inTurn } from "../../../../app/main/monero/turns.js";
import {
  moneroIsMissing,
  type MoneroNetwork,
  startMonero,
} from "../../../../peers/monero/index.js";
import { WALLETS } from "../../../../peers/monero/ready-chain.js";
import { provideMisbehavingProgram } from "../../../../peers/monero/stand-in.js";

const PASSWORD = "right one";
const BLOCKS = "/getblocks.bin";

let network: MoneroNetwork;

before(async () => {
  if (!moneroIsMissing) network = await startMonero();
});
afterEach(() => stopMoneroWalletRpc());
after(() => network?.stop());

const withMonero = { skip: moneroIsMissing };

const start = (program?: string, readyTimeoutMs?: number) =>
  startMoneroWalletRpc(network.launchIn(path.join(dataFolder, "wallets"), program), {
    readyTimeoutMs,
  });
const call = (method: string, params = {}) => walletRpcCall({ method, params, timeoutMs: 60_000 });

test(
  "a stop in the middle of a scan is quick, and the next start continues from there",
  withMonero,
  async () => {
    await start();
    const wallet = { filename: "scanned", password: PASSWORD };
    await call("restore_deterministic_wallet", { ...wallet, seed: WALLETS.alice.seed });
    const { behaviour } = network.endpoint;
    Object.assign(behaviour, { blocksPerReply: 10, delaysMs: { [BLOCKS]: 300 } });
    const scan = assert.rejects(call("refresh"));
    const { child, link } = getLiveProgram()!;
    while ((link.readHeight() ?? 0) < 50) await sleep(50);
    behaviour.failing = { [BLOCKS]: "hangs" };

    const { exited, ms } = await stopMoneroWalletRpc();
    await scan;
    assert.deepEqual([exited, child.exitCode], [true, 0]);
    assert.ok(ms < 20_000, `${ms} ms`);

    // Without the node, the wallet knows only what it has saved.
    behaviour.fails = "resets";
    await start();
    await call("open_wallet", wallet);
    const { height } = (await call("get_height")).result as { height: number };
    const { height: tip } = await network.rpc<{ height: number }>("get_info");
    assert.ok(height >= 30 && height < tip, `${height} of ${tip} blocks were kept`);
    for (const trouble of Object.keys(behaviour) as (keyof typeof behaviour)[])
      delete behaviour[trouble];
  },
);

test("a stop waits for a payment in progress", withMonero, async () => {
  await start();
  let endPayment = () => {};
  const payment = inTurn(() => new Promise<void>((resolve) => (endPayment = resolve)));
  const stopping = stopMoneroWalletRpc();
  await sleep(500);
  assert.ok(await call("get_version"));
  endPayment();
  await payment;
  assert.equal((await stopping).exited, true);
});

test("kills a program that ignores the stop, but not while it's working", withMonero, async (t) => {
  const deaf = await provideMisbehavingProgram({ neverReady: true, ignoresTerminate: true });
  Object.assign(process.env, deaf.env);
  await assert.rejects(start(deaf.program, 5_000), /did not become ready/);
  const tellTime = pretendMacProcessorTime(t, "date +0:%s");

  const { child } = getLiveProgram()!;
  const stopping = stopMoneroWalletRpc();
  await sleep(13_000);
  assert.equal(child.signalCode, null);
  tellTime("echo 0:01");
  assert.equal((await stopping).exited, true);
  assert.equal(child.signalCode, "SIGKILL");
});
