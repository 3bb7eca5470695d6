import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type { WalletRpcRequest } from "../../../../app/contract/records/wallet-program.js";
import type { AliasAnswer } from "../../../../app/contract/records/zano.js";
import { earlierRegistrationWarning } from "../../../../app/renderer/zano/alias/earlier-registrations.js";
import { checkName } from "../../../../app/renderer/zano/alias/name-check.js";
import { getMyAlias, canRegister } from "../../../../app/renderer/zano/alias/own-alias.js";
import { submitRegistration } from "../../../../app/renderer/zano/alias/registration.js";
import { currentSession, setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const WALLET = "/w/a.zan";
const address = "ZxOwn";
const tail = (text: string) => `\n\nsimplewallet status: running\n\nstderr (tail):\n${text}`;
const free = { ok: false, notFound: true, error: "Not found" } as const;
const holder = (owner: string) => ({ ok: true, alias: "", address: owner, comment: "" }) as const;

/** What the wallet program answers; a string is an error. */
let walletAnswer: object | string;
let resolved: AliasAnswer;
let owned: () => Promise<object>;
let sent: unknown[];

Object.assign(globalThis, {
  zano: {
    simplewalletState: async () => ({ status: "running" }),
    async walletRpc({ method, params }: WalletRpcRequest) {
      // The flag keeps others from spending the wallet's coins or stopping the wallet meanwhile.
      sent.push(method, params, state.sendInProgress);
      if (typeof walletAnswer === "string") return { ok: false, error: walletAnswer };
      return { ok: true, data: { result: walletAnswer } };
    },
    resolveAlias: async () => resolved,
    getAliasReward: async () => ({ ok: true, reward: "110000000000" }),
    getAliasByAddress: () => owned(),
  },
});

beforeEach(async () => {
  await startWithKeptItems();
  sent = [];
  walletAnswer = { tx_id: "ab" };
  resolved = free;
  owned = async () => ({ ok: true, aliases: [] });
  setSessionPassword("secret");
  Object.assign(state, { currentWalletFile: WALLET, walletAddress: address, myAlias: null });
});

const register = (name = "marta-1", isCurrent = currentSession()) =>
  submitRegistration({ name, address, isCurrent });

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
  assert.deepEqual([state.myAlias, earlierRegistrationWarning()], ["marta-4", ""]);
});

test("registers the name for the wallet's own address, and blocks other payments meanwhile", async () => {
  assert.deepEqual(await register(), { outcome: "submitted", txId: "ab" });
  const al = { alias: "marta-1", address, tracking_key: "", comment: "" };
  assert.deepEqual(sent, ["register_alias", { al, authority_key: "" }, true]);
  assert.equal(state.sendInProgress, false);
  assert.equal(state.myAlias, "marta-1");

  // The wallet is locked and unlocked before the chain has the alias.
  state.myAlias = null;
  await getMyAlias();
  assert.match(earlierRegistrationWarning(), /@marta-1 was not confirmed/);
  owned = async () => ({ ok: true, aliases: ["marta-1"] });
  await getMyAlias();
  assert.deepEqual([state.myAlias, earlierRegistrationWarning()], ["marta-1", ""]);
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
  const noted = () => keptOnDisk.read("zuderud_eviduv_alias_registrations")[address];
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
});

test("a failed look-up of the wallet's alias doesn't mean that it has none", async () => {
  for (const answer of [{ ok: false, error: "Daemon timeout." }, Promise.reject(new Error("No"))]) {
    owned = async () => answer;
    await getMyAlias();
    assert.equal(canRegister(), false);
  }
  owned = async () => {
    setSessionPassword("another");
    return { ok: true, aliases: ["theirs"] };
  };
  await getMyAlias();
  assert.deepEqual([state.myAlias, canRegister()], [null, false]);

  owned = async () => ({ ok: true, aliases: [] });
  await getMyAlias();
  assert.equal(canRegister(), true);
  setSessionPassword("another");
  assert.equal(canRegister(), false);
});
