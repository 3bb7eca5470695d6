/*
 * Tests the wallet calls directly in Node.js, with a fake zano object in place of the bridge to
 * the main process. The fake reads status, answer and isNodeAway when it is called and records
 * wallet requests in sent, so a test sets up a case by changing these variables and reads sent
 * afterwards. beforeEach puts them back to a running, unlocked wallet with its node at hand.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { QUSD_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { setSessionPassword, state, currentSession } from "../../../../app/renderer/zano/state.js";
import {
  failureText,
  listNewAssets,
  readListedAssets,
  walletRpc,
} from "../../../../app/renderer/zano/wallet/calls.js";

const sent: { method: string; params?: unknown; timeoutMs?: number }[] = [];
let status = "running";
let answer: unknown;
/**
 * A function, so that the node can go away in the middle of a call.
 */
let isNodeAway: () => boolean;

Object.assign(globalThis, {
  zano: {
    simplewalletState: async () => ({ status }),
    async walletCheckNode() {
      if (isNodeAway()) throw new Error("no_connection_to_daemon");
    },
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
  isNodeAway = () => false;
  setSessionPassword("secret");
});

test("sets timeouts for reads and payments, and leaves the others to the main process", async () => {
  for (const method of ["getbalance", "transfer", "make_integrated_address"]) {
    await walletRpc(method);
  }
  // The missing timeoutMs matters: a strict deepEqual would tell it from one that is undefined.
  assert.deepEqual(sent, [
    { method: "getbalance", params: {}, timeoutMs: 60_000 },
    { method: "transfer", params: {}, timeoutMs: 120_000 },
    { method: "make_integrated_address", params: {} },
  ]);
});

test("sends nothing while the backend starts, after a failed last check, or after a lock", async () => {
  const lastCheck = () => {
    throw new Error("The wallet was locked");
  };
  await assert.rejects(walletRpc("transfer", {}, { lastCheck }), /^Error: The wallet was locked$/);
  setSessionPassword();
  await assert.rejects(walletRpc("getbalance"), /^Error: The wallet is locked\.$/);
  // The session is still locked here, so the message shows that the backend's state is judged
  // first.
  status = "starting";
  await assert.rejects(walletRpc("getbalance"), /^Error: Wallet backend is not running yet\.$/);
  assert.deepEqual(sent, []);
});

test("a refusal is judged by the program's words, and told in the application's own", async (t) => {
  t.mock.method(console, "warn", () => {});
  // failureText keeps the first paragraph; words in the log below it, such as "Method not found",
  // must not pass for the reason.
  const error = "Daemon busy\n\nsimplewallet status: running\n\nstderr (tail):\nMethod not found";
  answer = { ok: false, error, ownWords: "Try again." };
  const refusal = await walletRpc("getbalance").catch((thrown: Error) => thrown);
  assert.equal((refusal as Error).message, "Try again.");
  assert.equal(failureText(refusal), "Daemon busy");
});

test("only the wallet's own lists of assets count", async () => {
  const lists = {
    own_assets: [{ asset_id: QUSD_ASSET_ID }],
    local_whitelist: [{ asset_id: "ab" }],
    // The program's global list, as an earlier run fetched it, isn't one of the wallet's own.
    global_whitelist: [{ asset_id: "ee" }],
  };
  answer = { ok: true, data: { result: lists } };
  assert.deepEqual([...(await readListedAssets()).keys()].sort(), [QUSD_ASSET_ID, "ab"].sort());
});

test("an asset is missing only if the node was there to look for it", async () => {
  answer = { ok: true, data: { result: { status: "NOT_FOUND" } } };
  await listNewAssets(["ee"]);
  assert.deepEqual(sent.at(-1)!.params, { asset_id: "ee" });
  // The node is gone once a second request is recorded. A NOT_FOUND from then on proves nothing
  // about the asset, so the call rejects.
  isNodeAway = () => sent.length > 1;
  await assert.rejects(listNewAssets(["ee"]), /no_connection/);
});

test("a session ends with its password and with its wallet", () => {
  state.currentWalletFile = "/w/a.zan";
  setSessionPassword("secret");
  const first = currentSession();
  assert.equal(first(), true);
  state.currentWalletFile = "/w/A.zan";
  assert.equal(first(), false);
  // Going back to the same file with the same password doesn't revive the old session.
  state.currentWalletFile = "/w/a.zan";
  setSessionPassword();
  setSessionPassword("secret");
  assert.equal(first(), false);
});
