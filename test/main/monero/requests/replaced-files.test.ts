// People delete, copy and rename wallet files while the wallet is open.
import { call, loadedAddress, startApplication } from "./support.js";
import assert from "node:assert/strict";
import {
  appendFileSync,
  copyFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { after, before, test } from "node:test";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import { getLiveProgram } from "../../../../app/main/monero/running-program.js";
import { walletRpcCall } from "../../../../app/main/monero/rpc/calls.js";
import {
  findPendingFullScan,
  markPendingFullScan,
} from "../../../../app/main/wallets/pending-full-scans.js";
import { moneroIsMissing } from "../../../../peers/monero/index.js";
import { request } from "../../../support/request.js";
import { until } from "../../../support/until.js";

const skip = moneroIsMissing;
const PASSWORD = "correct horse";
const ENDINGS = ["", ".keys"];

let application: Awaited<ReturnType<typeof startApplication>>;
/** Another wallet, with another password. */
let savings: { file: string; password: string; address: string };

const folder = () => getUserDataPaths().moneroWalletsDir;
const fileIn = (name: string) => path.join(folder(), name);
const readHeight = async () =>
  ((await walletRpcCall({ method: "get_height" })).result as { height: number }).height;

/** Whether the tests run with a program that gives no reason for a refusal. */
async function isOldProgram(): Promise<boolean> {
  const { result } = await walletRpcCall({ method: "get_version" });
  return (result as { version: number }).version < (1 << 16) + 27;
}

before(async () => {
  if (skip) return;
  application = await startApplication();
  await application.start();
  const { walletFile } = await request("monero:createWallet", {
    filename: "savings",
    password: PASSWORD,
  });
  savings = { file: walletFile, password: PASSWORD, address: await loadedAddress() };
  await request("monero:closeWallet");
});
after(() => application?.stop());

/** Opens a fresh copy of Alice's wallet. */
async function openWallet(): Promise<{ file: string; password: string }> {
  await application.start();
  await request("monero:closeWallet");
  const { file, password } = application.network.addWallet("alice", fileIn("wallet"));
  await application.open({ file, password });
  return { file, password };
}

async function stop(): Promise<void> {
  await request("monero:stop");
  await until("it has stopped", async () => (await request("monero:state")).status === "stopped");
}

async function crash(): Promise<void> {
  getLiveProgram()!.child.kill("SIGKILL");
  await until("it has ended", async () => (await request("monero:state")).status === "stopped");
}

const copy = (from: string, to: string, endings = ENDINGS) =>
  endings.forEach((ending) => copyFileSync(from + ending, to + ending));
const remove = (file: string) => ENDINGS.forEach((ending) => rmSync(file + ending));

/** As a file manager does it, which leaves the open file as it is. */
function moveCopy(from: string, to: string): void {
  copy(from, `${to} moving`);
  for (const ending of ENDINGS) renameSync(`${to} moving${ending}`, to + ending);
}

const accidents: [string, replace: (file: string) => void, leave: () => Promise<unknown>][] = [
  [
    "copied over the open one survives a lock",
    (file) => copy(savings.file, file),
    () => request("monero:closeWallet"),
  ],
  ["moved over the open one survives a quit", (file) => moveCopy(savings.file, file), stop],
  [
    "copied without its cache survives a change of node",
    (file) => copy(savings.file, file, [".keys"]),
    () => request("monero:start", { daemonAddress: "127.0.0.1:9" }),
  ],
];
for (const [accident, replace, leave] of accidents)
  test(`a wallet ${accident}`, { skip }, async () => {
    const { file } = await openWallet();
    replace(file);
    const readFiles = () => ENDINGS.map((ending) => readFileSync(file + ending));
    const files = readFiles();
    await leave();
    await application.start();
    await assert.rejects(application.open({ file, password: "wrong" }), {
      message: "Wrong password.",
    });
    assert.deepEqual(readFiles(), files);
    await application.open({ file, password: savings.password });
    assert.equal(await loadedAddress(), savings.address);
  });

test("a deleted wallet never returns in place of a new one with its name", { skip }, async () => {
  const wallet = { filename: "wallet", password: PASSWORD };
  const makers = [
    () => request("monero:createWallet", wallet),
    () => request("monero:restoreWallet", { ...wallet, seed: application.bob.seed }),
  ];
  for (const make of makers) {
    const { file } = await openWallet();
    remove(file);
    await make();
    const address = await loadedAddress();
    await stop();
    assert.deepEqual(
      readdirSync(folder()).filter((name) => name.startsWith("wallet")),
      ["wallet", "wallet.keys"],
    );
    await application.start();
    await application.open({ file, password: PASSWORD });
    assert.equal(await loadedAddress(), address);
  }

  // Without the application, the program saves the deleted wallet once more.
  const { file } = await openWallet();
  remove(file);
  getLiveProgram()!.child.kill("SIGTERM");
  await until("it has ended", async () => (await request("monero:state")).status === "stopped");
  assert.ok(existsSync(file));
  await application.start();
  await makers[0]!();
});

test(
  "a wallet keeps its scan when its files were away or come from a backup",
  { skip },
  async () => {
    const { network, open } = application;
    const { file, password } = await openWallet();
    const backup = `${file} backup`;
    copy(file, backup);
    const readBlocks = async () => {
      await network.mine();
      await call("refresh");
      return readHeight();
    };
    const moveAway = (from: string, to: string) =>
      ENDINGS.forEach((ending) => renameSync(from + ending, to + ending));
    const accidents: Record<string, () => unknown> = {
      "a restored backup": () => copy(backup, file),
      "moved and back": () => {
        moveAway(file, `${file} away`);
        setTimeout(() => moveAway(`${file} away`, file), 200);
      },
    };
    for (const [accident, happen] of Object.entries(accidents)) {
      const height = await readBlocks();
      happen();
      await request("monero:closeWallet");
      await network.endpoint.close();
      await open({ file, password });
      assert.equal(await readHeight(), height, accident);
      await network.endpoint.reopen();
    }
  },
);

test(
  "a wallet of which only the keys were copied has no balance until it is read",
  { skip },
  async () => {
    const { file, password } = await openWallet();
    const isUnread = async () => (await request("monero:state")).scanIsFullScan;
    assert.equal(await isUnread(), false);
    await request("monero:closeWallet");
    rmSync(file);
    await application.open({ file, password });
    assert.equal(await isUnread(), true);
  },
);

test("a damaged cache is kept, and read again from the chain", { skip }, async () => {
  const { file, password } = await openWallet();
  await request("monero:closeWallet");
  const half = readFileSync(file).subarray(0, 200_000);
  const findKept = () => readdirSync(folder()).filter((name) => /^\.wallet\.unused-/.test(name));
  for (const name of findKept()) rmSync(fileIn(name));

  // Half of it also lies there while it is still being copied.
  writeFileSync(file, half);
  const copying = setInterval(() => appendFileSync(file, "more"), 50);
  await assert.rejects(application.open({ file, password }), /its files are damaged/);
  clearInterval(copying);
  assert.deepEqual(findKept(), []);

  writeFileSync(file, half);
  await application.open({ file, password });
  assert.deepEqual(
    findKept().map((name) => readFileSync(fileIn(name))),
    [half],
  );
  assert.equal(existsSync(`${file}.unportable`), false);
  const needsNewer = async () => (await request("monero:state")).mayNeedNewerProgram;
  assert.equal(await needsNewer(), await isOldProgram());
  await call("refresh");
  const { balance } = (await call("get_balance")) as { balance: number };
  assert.ok(balance > 0);

  // The scan has to go on after either.
  const interruptions = {
    "a crash before the first save": crash,
    "a lock": () => request("monero:closeWallet"),
  };
  for (const [interruption, interrupt] of Object.entries(interruptions)) {
    await interrupt();
    await application.start();
    await application.open({ file, password });
    assert.equal(await needsNewer(), await isOldProgram(), interruption);
  }
  const scan = findPendingFullScan({ chain: "monero", walletFile: file })!;
  markPendingFullScan({ ...scan, refusedByVersion: 1 });
  await application.open({ file, password });
  assert.equal(await needsNewer(), false, "the program was replaced");
});
