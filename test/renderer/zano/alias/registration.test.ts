import assert from "node:assert/strict";
import { beforeEach, mock, test } from "node:test";
import type { FoundWallet } from "../../../../app/contract/records/configuration.js";
import type { WalletRpcRequest } from "../../../../app/contract/records/wallet-program.js";
import type { AliasAnswer } from "../../../../app/contract/records/zano.js";
import { ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import {
  areRegistrationsOpen,
  describeFailure,
  earlierRegistrationWarning,
  findWaitingName,
} from "../../../../app/renderer/zano/alias/earlier-registrations.js";
import { checkName } from "../../../../app/renderer/zano/alias/name-check.js";
import { canRegister, lookUpAliases } from "../../../../app/renderer/zano/alias/own-alias.js";
import { submitRegistration } from "../../../../app/renderer/zano/alias/registration.js";
import type { Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import { currentSession, setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import { refusals } from "../../../../peers/simplewallet/texts.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const WALLET = "/w/a.zan";
const MINUTE_MS = 60_000;
const address = "ZxOwn";
const tail = (text: string) => `\n\nsimplewallet status: running\n\nstderr (tail):\n${text}`;
const free = { ok: false, notFound: true, error: "Not found" } as const;
const holder = (owner: string) => ({ ok: true, alias: "", address: owner, comment: "" }) as const;

/** What the wallet program answers; a string is an error. */
let walletAnswer: object | string;
let resolved: AliasAnswer;
let owned: () => Promise<object>;
let sent: unknown[];
/** The wallet's history; null if the program doesn't answer. */
let transfers: Transfer[] | null;
let start = Date.UTC(2027, 0, 1);

const wallets: Record<string, FoundWallet> = {
  ZxOld: { name: "alice", isDeleted: true },
  ZxSavings: { name: "savings", isDeleted: false },
};

Object.assign(globalThis, {
  zano: {
    simplewalletState: async () => ({ status: "running" }),
    async walletRpc({ method, params }: WalletRpcRequest) {
      if (method.startsWith("get_recent_txs")) {
        return transfers ? { ok: true, data: { result: { transfers } } } : { ok: false };
      }
      // The flag keeps others from spending the wallet's coins or stopping the wallet meanwhile.
      sent.push(method, params, state.sendInProgress);
      if (typeof walletAnswer === "string") return { ok: false, error: walletAnswer };
      return { ok: true, data: { result: walletAnswer } };
    },
    resolveAlias: async () => resolved,
    getAliasReward: async () => ({ ok: true, reward: "110000000000" }),
    getAliasByAddress: () => owned(),
    walletsFindZanoWallet: async (owner: string) => wallets[owner] ?? null,
  },
});

beforeEach(async () => {
  mock.timers.reset();
  mock.timers.enable({ apis: ["Date"], now: (start += 30 * 24 * 60 * MINUTE_MS) });
  await startWithKeptItems();
  sent = [];
  transfers = [];
  walletAnswer = { tx_id: "ab" };
  resolved = free;
  owned = async () => ({ ok: true, aliases: [] });
  setSessionPassword("secret");
  Object.assign(state, { currentWalletFile: WALLET, walletAddress: address, aliases: [] });
});

function register(name = "marta-1", isCurrent = currentSession()) {
  mock.timers.tick(1);
  return submitRegistration({ name, address, isCurrent });
}

/** As after a restart of the application, some minutes later. */
async function reopen(minutes: number): Promise<void> {
  mock.timers.tick(minutes * MINUTE_MS);
  setSessionPassword("secret");
  state.aliases = [];
  await lookUpAliases();
}

test("never calls an unconfirmed registration failed, and warns until the chain has the name", async () => {
  const unconfirmed = [{}, "[SEND_OUTCOME_UNKNOWN] time-out"];
  for (const answer of unconfirmed) {
    walletAnswer = answer;
    assert.deepEqual(await register(), { outcome: "unknown" });
  }
  assert.equal(
    earlierRegistrationWarning(),
    "An earlier registration of @marta-1 was not confirmed and may already have gone through. Check History before you register again.",
  );
  assert.equal((await checkName("marta-1")).status?.text, "@marta-1 may already be registered");
  resolved = holder("ZxOther");
  assert.deepEqual(await register("marta-2"), { outcome: "unknown" });
  await register("marta-3");
  assert.match(earlierRegistrationWarning(), /^Earlier .* of @marta-1, @marta-2 and @marta-3 were/);

  state.walletAddress = "ZxAnother";
  assert.equal(earlierRegistrationWarning(), "");
  state.walletAddress = address;
  resolved = holder(address);
  assert.deepEqual(await register("marta-4"), { outcome: "registered" });
  assert.deepEqual([state.aliases, earlierRegistrationWarning()], [["marta-4"], ""]);
});

test("registers the name for the wallet's own address, and blocks other payments meanwhile", async () => {
  assert.deepEqual(await register(), { outcome: "submitted", txId: "ab" });
  const al = { alias: "marta-1", address, tracking_key: "", comment: "" };
  assert.deepEqual(sent, ["register_alias", { al, authority_key: "" }, true]);
  assert.equal(state.sendInProgress, false);
});

test("calls a name registered only once the chain says that it leads to the wallet", async () => {
  await lookUpAliases();
  await register();
  const expectWaiting = () =>
    assert.deepEqual([state.aliases, canRegister(), findWaitingName()], [[], false, "marta-1"]);
  expectWaiting();
  transfers = [{ tx_hash: "ab", tx_type: 4, height: 0, timestamp: start / 1000 }];
  await reopen(60);
  expectWaiting();
  transfers = null;
  await reopen(60);
  expectWaiting();

  owned = async () => ({ ok: true, aliases: ["marta-1"] });
  await reopen(1);
  assert.deepEqual([state.aliases, canRegister()], [["marta-1"], true]);
  assert.deepEqual(keptOnDisk.read("zuderud_eviduv_alias_registrations"), {});
});

test("a stranger's alias for the wallet neither settles nor prevents a registration", async () => {
  owned = async () => ({ ok: true, aliases: ["a-stranger", "not an alias"] });
  await lookUpAliases();
  assert.deepEqual([state.aliases, canRegister()], [["a-stranger"], true]);
  await register();
  transfers = [{ tx_hash: "ab", tx_type: 4, height: 0, timestamp: start / 1000 }];
  await reopen(2 * 60);
  assert.deepEqual([canRegister(), findWaitingName()], [false, "marta-1"]);
});

test("another node that is still behind doesn't offer a second registration", async () => {
  await register();
  transfers = [{ tx_hash: "ab", tx_type: 4, height: 9, timestamp: start / 1000 }];
  owned = async () => ({ ok: true, aliases: ["marta-1"] });
  await reopen(2);
  owned = async () => ({ ok: true, aliases: [] });
  await reopen(1);
  assert.deepEqual([canRegister(), findWaitingName()], [false, "marta-1"]);
});

test("says that a registration has failed, and allows another one", async () => {
  const expectEnd = async (text: string) => {
    assert.deepEqual([describeFailure(), canRegister()], [text, true]);
    assert.deepEqual([earlierRegistrationWarning(), areRegistrationsOpen()], ["", false]);
  };
  await register();
  transfers = [{ tx_hash: "ab", tx_type: 4, height: 0, timestamp: start / 1000 }];
  resolved = holder("ZxFaster");
  await reopen(2);
  await expectEnd("@marta-1 belongs to another wallet, so your registration didn't go through.");

  // Neither was it sent, nor did the wallet program say so.
  resolved = free;
  for (const answer of [{ tx_id: "cd" }, {}]) {
    walletAnswer = answer;
    transfers = [];
    await register("marta-2");
    await reopen(10);
    assert.equal(describeFailure(), "");
    await reopen(10);
    await expectEnd("Your registration of @marta-2 didn't go through.");
  }
  await reopen(8 * 24 * 60);
  await expectEnd("");
});

test("finds a registration in the history whose answer was lost", async () => {
  walletAnswer = {};
  transfers = [{ tx_hash: "old", tx_type: 4, height: 1, timestamp: start / 1000 - 3600 }];
  await register();
  await reopen(1);
  assert.deepEqual([canRegister(), findWaitingName()], [true, ""]);
  transfers.unshift({ tx_hash: "ab", tx_type: 4, height: 0, timestamp: start / 1000 });
  await reopen(1);
  assert.deepEqual([canRegister(), findWaitingName()], [false, "marta-1"]);
});

test("says whose a taken name is if it leads to a wallet of the user", async () => {
  const cases = [
    ["ZxStranger", "@marta-1 is already taken."],
    ["ZxOld", "@marta-1 belongs to your earlier wallet “alice”. Payments to it still go there."],
    ["ZxSavings", "@marta-1 belongs to your wallet “savings”."],
    [address, "@marta-1 already belongs to this wallet."],
  ] as const;
  for (const [owner, text] of cases) {
    resolved = holder(owner);
    assert.deepEqual(await checkName("marta-1"), { status: { state: "not-found", text } });
  }
});

test("registers nothing after the session of the confirmation has ended", async () => {
  const isCurrent = currentSession();
  setSessionPassword();
  setSessionPassword("secret");
  const result = await register("marta-1", isCurrent);
  assert.match((result as { reason: string }).reason, /^Nothing was sent because the wallet was/);
  assert.deepEqual([sent, earlierRegistrationWarning()], [[], ""]);
});

test("saves a registration before sending it, and drops it only after a refusal", async () => {
  const noted = () =>
    (keptOnDisk.read("zuderud_eviduv_alias_registrations")[address] as { name: string }[]).map(
      ({ name }) => name,
    );
  const seen: unknown[] = [];
  walletAnswer = Object.defineProperty({}, "tx_id", { get: () => seen.push(noted()) && "" });
  await register("marta-1");
  assert.deepEqual(seen[0], ["marta-1"]);
  walletAnswer = "Not enough funds";
  await register("marta-2");
  await register("marta-1");
  assert.deepEqual(noted(), ["marta-1"]);

  sent = [];
  keptOnDisk.isFull = true;
  const result = await register("marta-3");
  assert.match((result as { reason: string }).reason, /^Nothing was sent, .* free space/);
  assert.deepEqual(sent, []);
});

test("explains the wallet's refusal, and ignores older errors in its output", async () => {
  const cases = [
    ["This wallet already owns one", "This wallet already owns an alias."],
    ["Alias name is already in use", "That alias is already taken on Zano."],
    ["WALLET_RPC_ERROR_CODE_WRONG_ADDRESS - Wrong alias name", "Invalid alias format."],
    ["Not enough funds", "Not enough unlocked ZANO to cover the burn + fee."],
    [
      refusals.freeze,
      "Nothing was sent. Zano is about to be upgraded, and its network registers no aliases for up to an hour. Try again after that.",
    ],
    ["The wallet is\nnot open", "The wallet is\nnot open"],
    ["", "Wallet RPC error."],
  ] as const;
  for (const [error, reason] of cases) {
    walletAnswer = error + tail("NOT_ENOUGH_MONEY, alias already exists");
    assert.deepEqual(await register(), { outcome: "refused", reason });
  }
  walletAnswer = `WALLET_RPC_ERROR_CODE_NOT_ENOUGH_MONEY: wallet2.cpp${tail("")}`;
  assert.deepEqual(await register(), { outcome: "noMoney" });
  assert.equal(earlierRegistrationWarning(), "");

  const rest = { awaitingInAtomic: 0n, awaitingOutAtomic: 0n, assetInfo: null };
  const locked = { totalAtomic: 5n * 10n ** 12n, unlockedAtomic: 0n, ...rest };
  state.balancesById.set(ZANO_ASSET_ID, locked);
  const { reason } = (await register()) as { reason: string };
  state.balancesById.clear();
  assert.match(reason, /^Not enough unlocked ZANO.* 5 ZANO is still pending.* in ~10 min\.$/);
});

test("a failed look-up of the wallet's alias doesn't mean that it has none", async () => {
  for (const answer of [{ ok: false, error: "Daemon timeout." }, Promise.reject(new Error("No"))]) {
    owned = async () => answer;
    await lookUpAliases();
    assert.equal(canRegister(), false);
  }
  owned = async () => {
    setSessionPassword("another");
    return { ok: true, aliases: ["theirs"] };
  };
  await lookUpAliases();
  assert.deepEqual([state.aliases, canRegister()], [[], false]);

  owned = async () => ({ ok: true, aliases: [] });
  await lookUpAliases();
  assert.equal(canRegister(), true);
  setSessionPassword("another");
  assert.equal(canRegister(), false);
});
