import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { QUSD_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { setSessionPassword, state, currentSession } from "../../../../app/renderer/zano/state.js";
import {
  ensureAssetWhitelisted,
  failureText,
  walletRpc,
} from "../../../../app/renderer/zano/wallet/calls.js";

const sent: { method: string; params?: unknown; timeoutMs?: number }[] = [];
let status = "running";
let answer: unknown;

Object.assign(globalThis, {
  zano: {
    simplewalletState: async () => ({ status }),
    walletCheckNode: async () => {},
    async walletRpc(request: (typeof sent)[number]) {
      sent.push(request);
      return answer;
    },
  },
});

beforeEach(() => {
  sent.length = 0;
  status = "running";
  answer = { ok: true, data: {} };
  setSessionPassword("secret");
});

test("reads and payments have their own time, other calls that of the main process", async () => {
  for (const method of ["getbalance", "transfer", "make_integrated_address"]) {
    await walletRpc(method);
  }
  assert.deepEqual(sent, [
    { method: "getbalance", params: {}, timeoutMs: 60_000 },
    { method: "transfer", params: {}, timeoutMs: 120_000 },
    { method: "make_integrated_address", params: {} },
  ]);
});

test("nothing is sent to a backend that starts, after a last check that fails, or after a lock", async () => {
  const lastCheck = () => {
    throw new Error("The wallet was locked");
  };
  await assert.rejects(walletRpc("transfer", {}, { lastCheck }), /^Error: The wallet was locked$/);
  setSessionPassword();
  await assert.rejects(walletRpc("getbalance"), /^Error: The wallet is locked\.$/);
  status = "starting";
  await assert.rejects(walletRpc("getbalance"), /^Error: Wallet backend is not running yet\.$/);
  assert.deepEqual(sent, []);
});

test("a refusal reaches the caller whole, and is judged without what follows it", async (t) => {
  t.mock.method(console, "warn", () => {});
  const error = "Daemon busy\n\nsimplewallet status: running\n\nstderr (tail):\nMethod not found";
  answer = { ok: false, error };
  const refusal = await walletRpc("getbalance").catch((thrown: Error) => thrown);
  assert.equal((refusal as Error).message, error);
  assert.equal(failureText(refusal), "Daemon busy");
});

test("only an asset that isn't on the wallet's own lists is added", async () => {
  const lists = {
    own_assets: [{ asset_id: QUSD_ASSET_ID }],
    // Fetched by an earlier run.
    global_whitelist: [{ asset_id: "ee" }],
  };
  answer = { ok: true, data: { result: lists } };
  assert.equal(await ensureAssetWhitelisted(QUSD_ASSET_ID), false);
  assert.equal(sent.length, 1);
  // The node doesn't know it, so there is no balance to be read.
  assert.equal(await ensureAssetWhitelisted("ee"), false);
  assert.deepEqual(sent.at(-1)!.params, { asset_id: "ee" });
});

test("a session ends with its password and with its wallet", () => {
  state.currentWalletFile = "/w/a.zan";
  setSessionPassword("secret");
  const first = currentSession();
  assert.equal(first(), true);
  state.currentWalletFile = "/w/A.zan";
  assert.equal(first(), false);
  state.currentWalletFile = "/w/a.zan";
  setSessionPassword();
  setSessionPassword("secret");
  assert.equal(first(), false);
});
