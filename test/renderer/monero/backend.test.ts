// How the page looks after the wallet program, tested with a mocked clock.
import "../../support/blank-document.js";
import assert from "node:assert/strict";
import { beforeEach, mock, test, type TestContext } from "node:test";
import { WALLET_MISSING_CODE, WRONG_PASSWORD_CODE } from "../../../app/contract/error-marks.js";
import type { MoneroState } from "../../../app/contract/records/monero.js";
import type { WalletRpcRequest } from "../../../app/contract/records/wallet-program.js";
import {
  getSyncProblem,
  initRefresh,
  isRefreshInFlight,
  kickPostUnlockRefresh,
} from "../../../app/renderer/monero/backend/refresh.js";
import {
  initRestart,
  noteProgramReport,
  retrySyncNow,
} from "../../../app/renderer/monero/backend/restart.js";
import { prewarmMoneroBackend } from "../../../app/renderer/monero/backend/start.js";
import { KNOWN_NODES } from "../../../app/renderer/monero/constants.js";
import { initLostFiles } from "../../../app/renderer/monero/session/lost-files.js";
import { setSessionPassword, state } from "../../../app/renderer/monero/state.js";

const WALLET = "/wallets/savings";
/**
 * A stop that nothing announced. The same record counts as a stop on purpose if `stopping` was
 * reported before it.
 */
const LOST: MoneroState = { status: "stopped" };
const WEDGED: MoneroState = { status: "running", walletUnresponsive: true, recoveryAdvised: true };
const NODE_AWAY = { ok: false, error: "no connection to daemon" };
const DONE = { ok: true, data: { result: {} } };

const config = { monero: { daemonAddress: "", autoSelectNode: false, lastWalletPath: WALLET } };
let program: MoneroState;
let canStart: boolean;
/** The code of the error when a wallet is opened, or "". */
let openFailure: string;
/** The addresses of the nodes that respond. */
let reachable: string[];
/** The requests to the main process, each with the seconds since the test began. */
let asked: string[];
let beganAt = 10 ** 12;
/** The results of successive refreshes; the last one repeats. Without any, a refresh never ends. */
let refreshes: object[];

const note = (what: string) => asked.push(`${what} ${Math.round((Date.now() - beganAt) / 1000)}`);
/**
 * Compares only the beginning of an entry, so the seconds don't matter, nor do the file and
 * password of an `open`.
 */
const count = (what: string) => asked.filter((entry) => entry.startsWith(what)).length;

Object.assign(globalThis, {
  zano: {
    configGet: async () => config,
    onConfigChange() {},
    async configSet({ monero }: typeof config) {
      Object.assign(config.monero, monero);
      return config;
    },
  },
  monero: {
    state: async () => program,
    // Ignores the subscription; a test pushes changes to the page with `report`, at the moment it
    // chooses.
    onState() {},
    getinfo: async ({ daemonAddress = "" }) => ({
      ok: reachable.includes(daemonAddress),
      height: 9,
    }),
    async start() {
      // Noted before the possible failure, so `asked` also has the attempts that came to nothing.
      note("start");
      if (!canStart) throw new Error("No program");
      // The new program takes the node that is configured at this moment, which is how a change of
      // node shows in its state.
      program = { status: "running", daemonAddress: config.monero.daemonAddress };
      return { ok: true };
    },
    async stop() {
      note("stop");
      program = LOST;
    },
    async openWallet({ walletFile, password }: { walletFile: string; password: string }) {
      note(`open ${walletFile} ${password}`);
      if (openFailure) throw Object.assign(new Error("Refused"), { code: openFailure });
    },
    async rpc({ method }: WalletRpcRequest) {
      note(method);
      if (method !== "refresh") return DONE;
      // An entry may itself be a promise, which the caller then waits for. One test uses this to
      // end a refresh at a moment of its choice.
      return (refreshes.length > 1 ? refreshes.shift() : refreshes[0]) ?? new Promise(() => {});
    },
  },
});

/**
 * Moves the clock on in steps of a second. In one big jump, a timer set by a promise callback
 * would be set only after the jump, and so come too late.
 */
async function pass(t: TestContext, seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) {
    t.mock.timers.tick(1000);
    // Lets chains of awaits finish before the next second. It relies on the real `setImmediate`.
    for (let turn = 0; turn < 20; turn++) await new Promise(setImmediate);
  }
}

/**
 * Changes what the main process would answer and the page's own state before it tells the restart
 * logic, so that the logic finds both up to date when it reacts.
 */
function report(record: MoneroState): void {
  program = record;
  state.program = record;
  noteProgramReport(record);
}

/**
 * Catches the function that `initRefresh` gives to its first interval, so a test can poll when it
 * wants and no real interval runs. The mock has to be in place before that call.
 */
const interval = mock.method(globalThis, "setInterval", () => 0);
initRefresh();
const pollWallet = interval.mock.calls[0]!.arguments[0] as () => void;
interval.mock.restore();
initRestart();

beforeEach((t) => {
  // Hours after the previous test, so that its attempts no longer count.
  beganAt += 10 ** 7;
  (t as TestContext).mock.timers.enable({ apis: ["setTimeout", "Date"], now: beganAt });
  for (const method of ["warn", "info"] as const)
    (t as TestContext).mock.method(console, method, () => {});
  asked = [];
  refreshes = [DONE];
  canStart = true;
  openFailure = "";
  config.monero.daemonAddress = KNOWN_NODES[0]!.address;
  reachable = [config.monero.daemonAddress];
  state.currentWalletFile = WALLET;
  // Each test starts with an open wallet and a running program; those that need a lock or a loss
  // bring it about themselves.
  setSessionPassword("secret");
  report({ status: "running" });
});

test("restarts a lost program until it runs, and reopens its wallet", async (t) => {
  canStart = false;
  // The configured node doesn't respond, but the third known one does, so the page has to change
  // nodes as well while its starts keep failing.
  reachable = [KNOWN_NODES[2]!.address];
  report(LOST);
  await pass(t, 180);
  // The waits are 2, 5, 15, 30 and 60 seconds, and then 60 again: 2 + 5 = 7, 7 + 15 = 22, 22 + 30
  // = 52, 52 + 60 = 112 and 112 + 60 = 172.
  assert.deepEqual(asked, ["start 2", "start 7", "start 22", "start 52", "start 112", "start 172"]);
  assert.equal(config.monero.daemonAddress, KNOWN_NODES[2]!.address);
  canStart = true;
  // The next attempt is due at 172 + 60 = 232 seconds, and this wait lasts until 241. The wallet
  // must be reopened in the same second, with the password of the session.
  await pass(t, 61);
  assert.deepEqual(asked.slice(6, 8), ["start 232", `open ${WALLET} secret 232`]);
  assert.equal(count("refresh"), 1);
});

test("doesn't restart a program that was stopped on purpose or whose wallet was locked", async (t) => {
  // Announces the stop, so the report after it isn't a loss. In the second half the loss is real,
  // but the wallet is locked before the first attempt falls due after 2 seconds.
  report({ status: "stopping" });
  report(LOST);
  await pass(t, 100);
  report({ status: "running" });
  report(LOST);
  setSessionPassword();
  await pass(t, 100);
  assert.deepEqual(asked, []);
});

test("restarts a stuck program twice a session, but never while the wallet is refreshing", async (t) => {
  // Without results the refresh stays in flight, which has to hold off the restart for the whole
  // 100 seconds although one is advised.
  refreshes = [];
  kickPostUnlockRefresh();
  report(WEDGED);
  await pass(t, 100);
  assert.deepEqual([count("stop"), isRefreshInFlight()], [0, true]);
  // The user's own Retry restarts it even then.
  refreshes = [DONE];
  await retrySyncNow();
  await pass(t, 1);
  assert.deepEqual([count("stop"), isRefreshInFlight()], [1, false]);

  // Only two of these three episodes may stop the program. Together with the user's Retry, which
  // doesn't use up the limit, that makes the 3 stops counted at the end.
  for (let episode = 0; episode < 3; episode++) {
    report(WEDGED);
    // Only the first report advises a restart; later ones still say that the program is stuck.
    await pass(t, 1);
    report({ ...WEDGED, recoveryAdvised: false });
    await pass(t, 400);
    report({ status: "running" });
  }
  assert.equal(count("stop"), 3);
});

test("replaces a node that stays unreachable with one that responds", async (t) => {
  const away: MoneroState = { status: "running", nodeUnreachable: true };
  const watch = async (seconds: number) => {
    // Repeats the report every 9 seconds, because the node has to stay unreachable for a while
    // before it is replaced. The 200 seconds take 23 rounds, or 207 seconds.
    for (let passed = 0; passed < seconds; passed += 9) {
      // The address is read anew in each round, so after a change of node the reports are about
      // the new one.
      report({ ...away, daemonAddress: config.monero.daemonAddress });
      await pass(t, 9);
    }
  };
  reachable = [];
  await watch(200);
  // As long as no node responds there is nothing to change to, so a restart would gain nothing.
  assert.equal(count("start"), 0);
  reachable = [KNOWN_NODES[1]!.address];
  await watch(200);
  assert.equal(config.monero.daemonAddress, KNOWN_NODES[1]!.address);
  // Each start has to be followed by opening the wallet, or the page would be left with a program
  // that has no wallet.
  assert.equal(count("open"), count("start"));
  assert.ok(count("start") >= 1);

  // The user's own node is kept.
  config.monero.daemonAddress = "own.example:18081";
  asked = [];
  // Lasts three times as long as the wait that led to a change above, with a known node that
  // responds, and still nothing may be asked of the program.
  await watch(600);
  assert.deepEqual([config.monero.daemonAddress, asked], ["own.example:18081", []]);
});

test("ignores a single failed refresh, and notices when the node is back", async (t) => {
  // The failure is followed by a success within 2 seconds, so no problem may be left to show.
  refreshes = [NODE_AWAY, DONE];
  kickPostUnlockRefresh();
  await pass(t, 2);
  assert.deepEqual([count("refresh"), getSyncProblem()], [2, ""]);

  // Now each refresh fails, so the error of the node has to become the sync problem.
  refreshes = [NODE_AWAY];
  kickPostUnlockRefresh();
  await pass(t, 100);
  assert.equal(getSyncProblem(), NODE_AWAY.error);
  // Nothing tells the page that the node is back; its own next attempt within 20 seconds has to
  // find out.
  refreshes = [DONE];
  await pass(t, 20);
  assert.deepEqual([getSyncProblem(), isRefreshInFlight()], ["", false]);
  // After the success the repeated attempts must end, so 100 more seconds bring no new request.
  const calls = asked.length;
  await pass(t, 100);
  assert.equal(asked.length, calls);
});

test("a refresh that outlives its session doesn't affect the next one", async (t) => {
  let answer = (_: object) => {};
  // Keeps the function that settles the first refresh, so that it can end after the next session
  // has begun.
  refreshes = [new Promise<object>((resolve) => (answer = resolve))];
  kickPostUnlockRefresh();
  setSessionPassword();
  assert.equal(isRefreshInFlight(), false);
  setSessionPassword("another");
  refreshes = [];
  kickPostUnlockRefresh();
  // The old answer arrives while the second refresh, which never ends, is in flight. If it were
  // taken for the answer to that one, `isRefreshInFlight` would turn false.
  answer(DONE);
  await pass(t, 1);
  assert.equal(isRefreshInFlight(), true);
});

test("starts the program ahead of an unlock only while no wallet is open", async (t) => {
  prewarmMoneroBackend();
  await pass(t, 1);
  assert.deepEqual(asked, []);
  // Without a password the session ends, and the same call that did nothing before now has to
  // start the program.
  setSessionPassword();
  prewarmMoneroBackend();
  await pass(t, 1);
  assert.equal(count("start"), 1);
});

test("polls an open wallet, unless the program is busy or stopped", async (t) => {
  const isAsked = async () => {
    asked = [];
    pollWallet();
    await pass(t, 1);
    return count("get_accounts") > 0;
  };
  assert.equal(await isAsked(), true);
  for (const change of [{ isScanning: true }, { status: "stopped" as const }]) {
    // Set directly instead of through `report`, which would also make the restart logic react to
    // the stopped program.
    state.program = { status: "running", ...change };
    assert.equal(await isAsked(), false, JSON.stringify(change));
  }
  state.program = { status: "running" };
  state.sendInProgress = true;
  assert.equal(await isAsked(), false);
  // Has to be reset so that the last check depends on the lock alone, and because later tests
  // share this `state`.
  state.sendInProgress = false;
  setSessionPassword();
  assert.equal(await isAsked(), false);
});

test("locks a wallet that can't be opened again because its files are lost", async (t) => {
  const reasons: string[] = [];
  initLostFiles((reason) => {
    reasons.push(reason);
    // Locking ends the attempts to open the wallet, so the count at the end is 2, one for each
    // round. It is also why each round sets the password again.
    setSessionPassword();
  });
  for (const [code, reason] of [
    [WRONG_PASSWORD_CODE, /file was replaced/],
    [WALLET_MISSING_CODE, /moved or deleted/],
  ] as const) {
    setSessionPassword("secret");
    report({ status: "running" });
    openFailure = code;
    report(LOST);
    await pass(t, 60);
    // Takes the reason off the list, so the second round can't pass on the reason given in the
    // first.
    assert.match(reasons.pop()!, reason);
  }
  assert.equal(count("open"), 2);
});
