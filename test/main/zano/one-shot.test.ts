import { dataFolder } from "../../support/data-folder.js";
import { controlWaits } from "../../support/long-waits.js";
import { pretendMacProcessorTime } from "../../support/mac-processor-time.js";
import { until } from "../../support/until.js";
import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import files from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { test } from "node:test";
import { setConfig } from "../../../app/main/config/config.js";
import {
  parseSimplewalletKeyPair,
  runExclusiveOneShot,
  runOneShot,
  runSimplewalletCommand,
} from "../../../app/main/zano/one-shot.js";
import { listCopies } from "../../../app/main/zano/program/copies.js";

const program = path.join(dataFolder, "simplewallet");
writeFileSync(
  program,
  `#!/bin/sh
case $1 in
--version) echo "Zano simplewallet v2.2.3.603[ab]" ;;
silent) exec sleep 60 ;;
quiet) exec sleep 1 ;;
--wallet-file=*)
  echo "the seed"
  case $* in
  *crash*) kill -ABRT $$ ;;
  *refuse*) exit 1 ;;
  esac
  ;;
slow) for part in 1 2 3 4 5 6; do sleep 0.1; echo $part; done ;;
long) read secret; yes "$secret" | head -n 40000; echo last words >&2; exit 1 ;;
esac
`,
);
setConfig({ simplewalletExePath: program });

test("a run times out as a whole, or after a silence", async (t) => {
  const started = performance.now();
  const silent = await runOneShot({ args: ["silent"], input: [], timeout: { ms: 100 } });
  assert.deepEqual([silent.timedOut, silent.code], [true, null]);
  assert.ok(performance.now() - started < 5000);

  const timeout = { ms: 400, restartsWithWork: true };
  const slow = await runOneShot({ args: ["slow"], input: [], timeout });
  assert.deepEqual([slow.timedOut, slow.stdout], [false, "1\n2\n3\n4\n5\n6\n"]);
  assert.equal((await runOneShot({ args: ["silent"], input: [], timeout })).timedOut, true);

  // A program that prints nothing, but uses processor time according to `ps`.
  const running = runOneShot({ args: ["quiet"], input: [], timeout });
  pretendMacProcessorTime(t, "date +0:%s.%N");
  const quiet = await running;
  assert.deepEqual([quiet.timedOut, quiet.code], [false, 0]);
});

test("keeps the end of a long output, without a piece of a secret", async () => {
  const { code, printed, redacted } = await runOneShot({ args: ["long"], input: ["secret"] });
  assert.equal(code, 1);
  assert.ok(redacted.length < 250_000);
  assert.match(redacted, /^[*\n]+last words\n$/);
  assert.match(printed, /^[*\n]+(secret\n)*\nlast words\n$/);
});

test("a seed is shown although a virus scanner holds the wallet's copy, which is deleted later", async (t) => {
  const endWait = controlWaits(t);
  const busy = Object.assign(new Error("resource busy or locked"), { code: "EBUSY" });
  const { mock } = t.mock.method(files, "rm", () => Promise.reject(busy));
  syncBuiltinESMExports();
  const run = { walletFile: program, daemonAddress: "", command: "show_seed", stdinLines: [] };
  assert.equal(await runSimplewalletCommand(run), "the seed\n");
  assert.equal(listCopies().length, 1);
  mock.restore();
  syncBuiltinESMExports();
  assert.equal(endWait(5_000), true);
  await until("the copy is deleted", () => listCopies().length === 0);
});

test("an answer counts although the program then crashes, because a full disk has no room for its copy", async () => {
  const run = { walletFile: program, daemonAddress: "", stdinLines: [] };
  assert.equal(await runSimplewalletCommand({ ...run, command: "crash" }), "the seed\n");
  await assert.rejects(runSimplewalletCommand({ ...run, command: "refuse" }), /exit 1/);
});

test("runs on wallet files wait for each other, even for one that fails", async () => {
  const order: string[] = [];
  const failing = runExclusiveOneShot(async () => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    order.push("first");
    throw new Error("failed");
  });
  const second = runExclusiveOneShot(async () => void order.push("second"));
  await assert.rejects(failing, /failed/);
  await second;
  assert.deepEqual(order, ["first", "second"]);
});

test("finds the keys where the program prints them", () => {
  const [secret, other] = ["AB".repeat(32), "cd".repeat(32)];
  assert.deepEqual(parseSimplewalletKeyPair(`x\nsecret: ${secret}\npublic : ${other}\n`), {
    secret: secret.toLowerCase(),
    public: other,
  });
  assert.deepEqual(parseSimplewalletKeyPair(`secret: ${secret}0`), { secret: "", public: "" });
});
