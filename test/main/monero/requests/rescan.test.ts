import { call, loadedAddress, startApplication } from "./support.js";
import assert from "node:assert/strict";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { after, before, test } from "node:test";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import { getLiveProgram } from "../../../../app/main/monero/running-program.js";
import { walletRpcCall } from "../../../../app/main/monero/rpc/calls.js";
import { moneroIsMissing } from "../../../../peers/monero/index.js";
import { provideMisbehavingProgram } from "../../../../peers/monero/stand-in.js";
import { request } from "../../../support/request.js";
import { until } from "../../../support/until.js";

const skip = moneroIsMissing;
const password = "correct horse";
let application: Awaited<ReturnType<typeof startApplication>>;
let behave: Awaited<ReturnType<typeof provideMisbehavingProgram>>["behave"];
/** What Alice's wallet holds, and the block after which a wallet misses a part of that. */
let whole: string;
let lateHeight: number;

before(async () => {
  if (skip) return;
  const standIn = await provideMisbehavingProgram();
  Object.assign(process.env, standIn.env);
  behave = standIn.behave;
  application = await startApplication({ program: standIn.program });
  await application.start();
  const { alice, network, open } = application;
  await open(alice);
  whole = await readBalance();
  lateHeight = (await network.rpc<{ height: number }>("get_info")).height - 12;
});
after(() => application?.stop());

async function readBalance(): Promise<string> {
  await call("refresh");
  const accounts = await call<{ total_balance: number }>("get_accounts");
  assert.ok(typeof accounts === "object", accounts as string);
  return String(accounts.total_balance);
}

async function rescan(walletFile: string, restoreHeight: number) {
  await application.confirm({ file: walletFile, password });
  return request("monero:rescan", { password, restoreHeight });
}

const listHidden = () =>
  readdirSync(getUserDataPaths().moneroWalletsDir).filter((name) => name.startsWith("."));

test("finds what a wallet misses that was restored too late", { skip }, async () => {
  const { alice, open, confirm } = application;
  await open(alice);
  await confirm(alice);
  const { seed, address, viewSecret, spendSecret } = await request("monero:showKeys");
  const keys = { address, viewkey: viewSecret };
  const makeFromKeys = (filename: string, params: object) =>
    walletRpcCall({
      method: "generate_from_keys",
      params: { filename, password, restore_height: lateHeight, ...keys, ...params },
      timeoutMs: 60_000,
    });
  const kinds: Record<string, () => Promise<unknown>> = {
    words: () =>
      request("monero:restoreWallet", {
        filename: "words",
        password,
        seed,
        restoreHeight: lateHeight,
      }),
    keys: () => makeFromKeys("keys", { spendkey: spendSecret }),
    "view-only": () => makeFromKeys("view-only", {}),
  };
  for (const [kind, make] of Object.entries(kinds)) {
    await make();
    const { walletFile } = await open({ file: kind, password });
    const part = await readBalance();
    assert.ok(Number(part) < Number(whole), `${kind}: ${part}`);
    await call("create_account", { label: "Rent" });
    assert.deepEqual(await rescan(walletFile, 1), { ok: true, stillRunning: true }, kind);
    // A view-only wallet doesn't see what was spent.
    const found = Number(await readBalance());
    assert.ok(kind === "view-only" ? found > Number(whole) : String(found) === whole, kind);
    const accounts = await call<{ subaddress_accounts: { label: string }[] }>("get_accounts");
    assert.ok(typeof accounts === "object");
    assert.equal(accounts.subaddress_accounts[1]?.label, "Rent", kind);
    assert.equal(await loadedAddress(), address);
    assert.deepEqual(listHidden(), []);
  }
  const { walletFile } = await open({ file: "words", password });
  await confirm({ file: walletFile, password });
  assert.equal((await request("monero:showSeed")).seed, seed);
});

test("a rescan that fails or is cut off leaves the wallet as it was", { skip }, async () => {
  const { bob, open, start, confirm } = application;
  const words = { file: "words", password };
  const { walletFile } = await open(words);
  const address = await loadedAddress();
  await confirm({ file: walletFile, password });
  const mistyped = await request("monero:rescan", { password: "wrong", restoreHeight: 1 });
  assert.deepEqual(mistyped, { ok: false, error: "Wrong password." });
  for (const method of ["restore_deterministic_wallet", "rescan_blockchain"]) {
    behave({ losesReplyTo: [method] });
    assert.equal((await rescan(walletFile, lateHeight)).ok, false, method);
    assert.equal(await loadedAddress(), address, method);
    assert.equal(await readBalance(), whole, method);
    assert.deepEqual(listHidden(), [], method);
  }

  const keys = readFileSync(`${walletFile}.keys`);
  const otherKeys = readFileSync(`${bob.file}.keys`);
  writeFileSync(`${walletFile}.keys`, otherKeys);
  const replaced = await rescan(walletFile, lateHeight);
  assert.ok(!replaced.ok && /files were deleted or replaced/.test(replaced.error));
  assert.deepEqual(readFileSync(`${walletFile}.keys`), otherKeys);
  writeFileSync(`${walletFile}.keys`, keys);

  behave({ delaysMs: { open_wallet: 1_000 } });
  const reading = rescan(walletFile, lateHeight);
  await until("the new keys are on the disk", () => listHidden().includes(".temporary.keys"));
  getLiveProgram()!.child.kill("SIGKILL");
  assert.equal((await reading).ok, false);
  // Its connections end a moment before it does.
  await until("the program has ended", () => !getLiveProgram());
  behave({});
  await start();
  await open(words);
  assert.equal(await loadedAddress(), address);
  assert.equal(await readBalance(), whole);
  assert.deepEqual(listHidden(), []);
});
