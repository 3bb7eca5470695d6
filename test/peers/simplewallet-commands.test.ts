/*
 * Replays recorded command lines of the wallet program and compares what it prints and its exit
 * code with the recording. `prepare` sets up a folder, a wallet and adapted arguments, `run`
 * starts the program there, and `normalise` makes both texts comparable. Most recordings must
 * match in full; servers and sessions are compared line by line, as their logs may contain fewer
 * lines. The network and one occupied port are shared, but each run has its own folder, which lets
 * eight run at once.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type AddressInfo } from "node:net";
import path from "node:path";
import { after, describe, it } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { writeSeed } from "../../peers/simplewallet/keys.js";
import { startZanoNetwork, type CreatedWallet } from "../../peers/zano-network.js";
import { findFreePort, makeFolder, run } from "./program.js";
import recordings from "./recordings/command-line.json" with { type: "json" };

type RecordingName = keyof typeof recordings;

const network = await startZanoNetwork({ speed: 100, build: 505 });
after(() => network.stop());

/**
 * This server holds a port for as long as the tests run. `prepare` points the recorded servers at
 * it, so one that gets as far as binding finds the port taken and ends by itself.
 */
const neighbour = createServer().listen(0, "127.0.0.1");
await once(neighbour, "listening");
const takenPort = (neighbour.address() as AddressInfo).port;
after(() => neighbour.close());

/**
 * Matches 26 lower-case words in a row: one, then 25 more. It has no `g` flag, so `exec` keeps no
 * position between calls.
 */
const SEED = /\b[a-z]+( [a-z]+){25}\b/;
const CLOSED_PORT = "127.0.0.1:1";
const PASSWORDS: Record<string, string> = { "miner.zan": "miner-pass", "user.zan": "Passw0rd!" };

/** Replaces what differs between wallets, runs and chains with names. */
function normalise(text: string): string {
  // Applied to both texts, so a rule that is too wide hides a difference rather than causing one.
  // The progress rule folds a whole run of height updates into one mark, because their number
  // depends on timing.
  return text
    .replace(SEED, "<seed>")
    .replace(/\b[0-9a-f]{64}\b/g, "<hex>")
    .replace(/\bZx\w{95,}/g, "<address>")
    .replace(/\bZx\w{4}\b/g, "<name>")
    .replace(/(new|old)tmp(_\d+)?/g, "<temporary>")
    .replace(/(127\.0\.0\.1|::1):\d+/g, "<host>")
    .replace(/^\d{4}-\w{3}-\d\d [\d:.]+ /gm, "")
    .replace(/(Height \d+ of \d+\r)+/g, "<progress>")
    .replace(/\b\d+ +(?=ZANO)/g, "<amount> ")
    .replace(/(at|height|received:|size:|size =) \d+/g, "$1 <number>")
    .replace(/size=\d+/g, "size=<number>")
    .replace(/\d+ --> \d+/g, "<range>");
}

/** Creates a folder like that of the recorded run, and adapts the run's arguments and input to it. */
function prepare(name: RecordingName) {
  const { arguments: args, stdin } = recordings[name];
  const { folder, remove } = makeFolder(network);
  const [option, file = ""] = args[0]!.split("=");
  let wallet: CreatedWallet | undefined;
  // Options other than `--wallet-file` create the wallet themselves, so its file must not exist
  // yet, except in the recordings about an existing file.
  const isNew = option !== "--wallet-file" && !name.includes("existing-file");
  if (file.endsWith(".zan") && !isNew && name !== "rpc-open-missing-file") {
    // For `--wallet-file=miner.zan` this is "miner-pass". A file that isn't in the table gets the
    // first line of the input, which the program will read as the password.
    const password = PASSWORDS[path.basename(file)] ?? stdin.split("\n")[0]!;
    wallet = network.createWallet(path.join(folder, file), password);
  }
  if (name === "generate-bad-path") writeFileSync(path.join(folder, "miner.addr"), "");
  const secret = Buffer.alloc(16, 7);
  // The secret is fixed, so the seed is the same in each run. It needs the passphrase that the
  // recorded input goes on to give.
  const seed = writeSeed(secret, name.includes("restore-protected") ? "prot-1" : "");
  const own = name === "restore-one-word-changed" ? seed.replace(/^\w+ \w+/, "void void") : seed;
  // Each replacement leaves arguments without its pattern as they are. The recorded node becomes
  // this network's, the address with port 19999 becomes one where nothing listens, and any bind
  // port becomes the occupied one. The input for bad words stays untouched, since a valid seed
  // would defeat it.
  return {
    folder,
    remove,
    wallet,
    args: args.map((arg) =>
      arg
        .replace(/(?<=daemon-address=).*:1211\d/, network.nodeAddress)
        .replace("127.0.0.1:19999", CLOSED_PORT)
        .replace(/(?<=bind-port=)\d+/, String(takenPort)),
    ),
    stdin: name === "restore-bad-words" ? stdin : stdin.replace(SEED, own),
  };
}

async function replay(name: RecordingName) {
  const { folder, remove, args, stdin } = prepare(name);
  const result = await run(network, folder, args, stdin).ended;
  // The result holds all output in memory, so the folder can go before anything is compared.
  remove();
  return result;
}

/**
 * These recordings have tests of their own below, which allow for lines that are absent.
 */
const SAME_OUTPUT = Object.keys(recordings).filter(
  (name) => !/^(rpc|session|resync-user)/.test(name),
) as RecordingName[];

describe("prints what the real program printed", { concurrency: 8 }, () => {
  for (const name of SAME_OUTPUT) {
    it(name, async () => {
      const { stdout, stderr, exitCode } = await replay(name);
      const recorded = recordings[name];
      assert.equal(normalise(stdout), normalise(recorded.stdout));
      // Only the first line of the error output is compared.
      assert.equal(stderr.split("\n")[0], recorded.stderr);
      assert.equal(exitCode, recorded.exitCode);
    });
  }
});

/** Without the frames of the call stack, which the stand-in shortens. */
const linesOf = (text: string) =>
  normalise(text)
    .split("\n")
    .filter((line) => !/^ ?\d+# /.test(line));

describe("says why it doesn't start as a server", { concurrency: 8 }, () => {
  const names = Object.keys(recordings).filter((name) => name.startsWith("rpc-"));
  for (const name of names as RecordingName[]) {
    it(name, async () => {
      const { stdout, stderr, exitCode } = await replay(name);
      const recorded = linesOf(recordings[name].stdout);
      const lines = linesOf(stdout);
      // Each printed line must occur in the recording, but not the reverse: the program may print
      // less than was recorded.
      assert.deepEqual(
        lines.filter((line) => !recorded.includes(line)),
        [],
      );
      // The last lines give the reason.
      assert.deepEqual(lines.slice(-3), recorded.slice(-3));
      assert.equal(stderr, "");
      assert.equal(exitCode, recordings[name].exitCode);
    });
  }
});

/** The lines of a text that no recording has. */
function strangeLines(text: string, ...names: RecordingName[]): string[] {
  // An empty result means that each line of the text occurs in at least one of the named
  // recordings.
  const recorded = names.flatMap((name) => linesOf(recordings[name].stdout));
  return linesOf(text).filter((line) => !recorded.includes(line));
}

it("logs what the real server logged", async () => {
  const { folder, remove, args, stdin } = prepare("session-first");
  // `prepare` put the occupied port into the arguments. This server has to start, so it gets a
  // free one.
  const port = `--rpc-bind-port=${await findFreePort()}`;
  const options = args.map((arg) => (arg.startsWith("--rpc-bind-port") ? port : arg));
  const server = run(network, folder, options, stdin);
  const log = path.join(folder, "simplewallet.log");
  // The log may not exist at first. The wait goes on until it mentions the pool, so that the
  // server isn't stopped before it has done the work that the test looks for.
  while (!existsSync(log) || !readFileSync(log, "utf8").includes("tx pool")) await sleep(10);
  // This sends SIGTERM. The exit code 0 and the final "Stored ok" below show that the program
  // catches it and saves the wallet before it ends.
  server.child.kill();
  const { stdout, exitCode } = await server.ended;
  remove();
  assert.deepEqual(strangeLines(stdout, "session-first", "session-stopped"), []);
  // `[^]*` also crosses line breaks, so the three messages must come in this order, with the last
  // at the very end.
  assert.match(stdout, /Wallet is getting fully resynced[^]*Refresh done[^]*Stored ok\n$/);
  assert.equal(exitCode, 0);
});

it("lists what a rescan finds as the real program did", async () => {
  const { folder, remove, args, stdin, wallet } = prepare("resync-user");
  // In whole coins these are 2, 1 and 0.3.
  for (const amount of [2_000_000_000_000n, 1_000_000_000_000n, 300_000_000_000n]) {
    network.fund(wallet!.address, amount);
  }
  network.fund(wallet!.address, 50_000_000n, network.assets[0]!.id);
  network.mine(10);
  const { stdout, exitCode } = await run(network, folder, args, stdin).ended;
  remove();
  assert.deepEqual(strangeLines(stdout, "resync-user"), []);
  // The wallet doesn't know this asset and shows its amount with twelve decimals: 50,000,000 /
  // 10^12 = 0.00005.
  assert.match(stdout, /0\.00005 {8}received !UNKNOWN! /);
  assert.equal(exitCode, recordings["resync-user"].exitCode);
});

it("restores a wallet from the seed that it shows, with its passphrase", async () => {
  const { folder, remove, wallet } = prepare("resync-user");
  const { file, password, address } = wallet!;
  const show = [`--wallet-file=${file}`, "--offline-mode", "--command=show_seed"];
  // The input gives the wallet's password twice, then twice the passphrase that is to protect the
  // seed.
  const answers = `${password}\n${password}\nhidden\nhidden\n`;
  const [seed] = SEED.exec((await run(network, folder, show, answers).ended).stdout)!;
  const restore = ["--restore-wallet=restored.zan"];
  // The answers are a new password, the seed and the passphrase, in that order. The restored file
  // gets another name, so the first wallet stays untouched.
  const { stdout } = await run(network, folder, restore, `new\n${seed}\nhidden\n`).ended;
  remove();
  // The same address shows that the seed and the passphrase led back to the same keys.
  assert.ok(stdout.includes(`Wallet restored: ${address}`));
});

it("reports the build that it is told to, and requires strong passwords from 600 on", async () => {
  // A copy with its own environment, so the other tests that share `network` keep build 505.
  const current = { ...network, env: { ...network.env, ZANO_STAND_IN_BUILD: "600" } };
  const { folder, remove } = makeFolder(network);
  const generate = async (...options: string[]) => {
    const args = ["--generate-new-wallet=weak.zan", ...options];
    return (await run(current, folder, args, "abc123\n").ended).stdout;
  };
  // The dot doesn't match a line break, so the error must stand on the line right after the
  // version.
  assert.match(await generate(), /^Zano simplewallet v2\.2\.3\.600\[98bbd72\]\nError: .*weak/);
  // The password is the same as before, so the option alone makes the difference.
  assert.match(await generate("--allow-weak-password"), /Your wallet has been generated/);
  remove();
});
