/*
 * Checks how the wallet backend is started and stopped: which wallet and node a start uses, what
 * cancels it, and when a failure leads to a second attempt. The fake bridge records the options of
 * each start and answers with the next entry of `outcomes`. A stop stays pending until the test
 * answers it. beforeEach renews the configuration and hands it to the listener that the page code
 * registered, so a test can then change that object directly.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { ZANO_NODE_ADDRESSES } from "../../../../app/contract/build-settings.js";
import { noteReadHeight } from "../../../../app/renderer/zano/backend/read-height.js";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import {
  isWrongPasswordError,
  noteLiveBackend,
  startWalletRpc,
  stopWalletRpc,
} from "../../../../app/renderer/zano/backend/start-stop.js";

const OUTDATED = "[ZANO_NODE_OUTDATED] The node old:1 is on the abandoned chain.";
const starts: object[] = [];
let config: Record<string, unknown>;
/** The outcome of each start; the last one repeats. */
let outcomes: (() => unknown)[];
/**
 * Replaced by the resolver of the latest stop, so that a test decides when the stop finishes.
 */
let answerStop = () => {};
let configure: (config: object) => void = () => {};

/**
 * Returns a function that throws only when it is called, so that a refusal can wait in `outcomes`.
 * Inside the asynchronous simplewalletStart the error becomes a rejection.
 */
function refuse(message: string) {
  return () => {
    throw new Error(message);
  };
}

/**
 * beforeEach doesn't empty this storage, so values written by one test are still there in the
 * next.
 */
const items = new Map<string, string>();

Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
  },
  zano: {
    configGet: async () => config,
    onConfigChange: (listener: typeof configure) => void (configure = listener),
    configSet: async (change: object) => Object.assign(config, change),
    sessionCache: async () => ({ ok: true }),
    groupsUpdateMember: async () => ({ ok: true }),
    getPaths: async () => ({ walletPath: "/w/wallet.zan" }),
    simplewalletResolveExe: async () => ({ resolved: "/bin/simplewallet", candidates: [] }),
    async simplewalletStart(options: object) {
      starts.push(options);
      await new Promise(setImmediate);
      // The options are recorded before the outcome is produced, so failed starts count in
      // `starts` too.
      return (outcomes.length > 1 ? outcomes.shift()! : outcomes[0]!)();
    },
    simplewalletStop: () => new Promise<void>((resolve) => (answerStop = resolve)),
    // Only the built-in addresses respond, so old:1 can't be chosen as its own replacement.
    daemonGetinfo: async ({ daemonAddress = "" }) => ({
      ok: Object.values(ZANO_NODE_ADDRESSES).includes(daemonAddress),
      height: 1000,
    }),
  },
});

beforeEach(() => {
  starts.length = 0;
  outcomes = [() => ({ ok: true })];
  config = {
    lastWalletPath: " /w/a.zan ",
    daemonAddress: "old:1",
    walletRpcBindIp: "127.0.0.1",
    walletRpcBindPort: 12_233,
  };
  // The new object replaces the one from the previous test, so the listener has to be told about
  // it.
  configure(config);
  state.currentWalletFile = "";
  setSessionPassword("secret");
});

test("opens the page's own wallet, or the last one used, with the session's password", async () => {
  assert.deepEqual(await startWalletRpc(), { ok: true });
  assert.deepEqual(starts, [
    { walletFile: "/w/a.zan", password: "secret", rpcBindIp: "127.0.0.1", rpcBindPort: 12_233 },
  ]);
  assert.equal(state.currentWalletFile, "/w/a.zan");
  // An empty string isn't the same as no argument: it doesn't fall back to the last wallet, and
  // nothing is started.
  assert.equal(await startWalletRpc(""), undefined);
  assert.equal(starts.length, 1);
  // The configuration still names the last wallet, as after a failed write.
  state.currentWalletFile = "/w/b.zan";
  await startWalletRpc();
  assert.match(JSON.stringify(starts[1]), /b\.zan/);
});

const changes = {
  "locking the wallet": () => setSessionPassword(),
  "choosing another wallet": () => (state.currentWalletFile = "/w/b.zan"),
};
for (const [what, change] of Object.entries(changes)) {
  test(`${what} cancels a start of the backend`, async () => {
    // The start isn't awaited yet, so the change comes while it is still preparing its request,
    // and the program is never asked to start.
    const early = startWalletRpc();
    change();
    assert.deepEqual(await early, { ok: false, stopped: true });
    assert.equal(starts.length, 0);

    setSessionPassword("secret");
    state.currentWalletFile = "";
    // Here the change comes while the program is starting. The program reports success, but the
    // result must still be a cancelled start, and the old wallet mustn't become the current one.
    outcomes = [() => (change(), { ok: true })];
    assert.deepEqual(await startWalletRpc(), { ok: false, stopped: true });
    assert.notEqual(state.currentWalletFile, "/w/a.zan");
  });

  test(`${what} while a better node is being saved prevents a second attempt`, async () => {
    config.autoSelectNode = true;
    // Saving the better node assigns this property, so the setter makes the change at exactly that
    // moment, between the first attempt and a possible second one.
    Object.defineProperty(config, "daemonAddress", { set: change });
    outcomes = [refuse(OUTDATED)];
    await assert.rejects(startWalletRpc(), /^Error: The node old:1/);
    assert.equal(starts.length, 1);
  });
}

test("tells a wrong password from other reasons why the program ended", async () => {
  outcomes = [refuse("[ZANO_WRONG_PASSWORD] Password is not correct.")];
  const refusal = await startWalletRpc().catch((error: Error) => error);
  assert.equal((refusal as Error).message, "Password is not correct.");
  const exit = "simplewallet exited before RPC became ready (exit 1).\n\nstdout (tail):\n";
  // The first error is still recognized although its code was removed from the message. An exit
  // message counts if its output has "invalid password", but not if it merely follows another
  // error such as "Busy". The word "secret" in the output proves nothing.
  const verdicts: [unknown, boolean][] = [
    [refusal, true],
    [new Error("Error: [ZANO_WRONG_PASSWORD] no"), true],
    [new Error(`${exit}failed to load wallet: invalid password`), true],
    [new Error(`${exit}JWT secret is missing`), false],
    [new Error(`Busy\n\nsimplewallet status: stopped\n${exit}invalid password`), false],
    [undefined, false],
  ];
  for (const [error, isWrong] of verdicts) assert.equal(isWrongPasswordError(error), isWrong);
});

test("replaces an outdated node once, if the application chooses the node", async () => {
  outcomes = [refuse(OUTDATED)];
  await assert.rejects(startWalletRpc(), /^Error: The node old:1 is on the abandoned chain\.$/);
  // Without automatic selection the refusal is final: one start, and the user's node stays.
  assert.deepEqual([starts.length, config.daemonAddress], [1, "old:1"]);

  config.autoSelectNode = true;
  await assert.rejects(startWalletRpc(), /^Error: The node old:1/);
  // This call made two starts in addition to the earlier one. The replacement was refused as well,
  // and there was no third attempt.
  assert.equal(starts.length, 3);
  assert.notEqual(config.daemonAddress, "old:1");
  outcomes = [refuse(OUTDATED), () => ({ ok: true })];
  assert.deepEqual(await startWalletRpc(), { ok: true });
});

test("an automatic start leaves a wallet closed whose node is far behind", async () => {
  // This refusal is told by its `code` property and not by a bracketed prefix in the message.
  const isBehind = () => {
    throw Object.assign(new Error("The node old:1 is far behind"), { code: "node-behind" });
  };
  const getMinimum = () => (starts.at(-1) as { minNodeHeight?: number }).minNodeHeight;
  state.currentWalletFile = "/w/a.zan";
  noteReadHeight({ status: "running", walletHeight: 1000, walletFile: "/w/a.zan" });
  // A node has set the wallet back.
  noteReadHeight({ status: "running", walletHeight: 9, walletFile: "/w/a.zan" });
  outcomes = [isBehind];
  await assert.rejects(startWalletRpc(undefined, { isAutomatic: true }), /far behind/);
  // The minimum of 900 follows from the greatest height noted, 1000. Had the later 9 counted, a
  // node that set the wallet back would also have lowered the bar for itself.
  assert.deepEqual([starts.length, getMinimum()], [1, 900]);
  config.autoSelectNode = true;
  outcomes = [isBehind, () => ({ ok: true })];
  assert.deepEqual(await startWalletRpc(undefined, { isAutomatic: true }), { ok: true });
  assert.notEqual(config.daemonAddress, "old:1");

  // This one hasn't read anything.
  state.currentWalletFile = "/w/new.zan";
  await startWalletRpc();
  assert.equal(getMinimum(), undefined);
});

test("a stop counts as intended until the first report after it has finished", async () => {
  const stop = stopWalletRpc();
  // This report arrives while the stop is still pending, so it must not clear the flag. Otherwise
  // the end of the program would look like a loss.
  noteLiveBackend();
  assert.equal(state.intentionalBackendStop, true);
  answerStop();
  await stop;
  assert.equal(state.intentionalBackendStop, true);
  noteLiveBackend();
  assert.equal(state.intentionalBackendStop, false);
});
