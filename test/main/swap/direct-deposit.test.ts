/*
 * Drives the `zavarDd:*` request handlers against a deposit partner that each test serves for
 * itself. `startPartner` points the configuration at that partner and switches the feature off, so
 * a test starts the partner first, then takes new wallets and enables them. It then edits
 * `partner.behaviour` or the partner's own account records, and compares the handler's answer with
 * the status read back or the requests received. The configuration is shared by all tests here, so
 * what one test saves is still there for the next.
 */
import assert from "node:assert/strict";
import { mkdirSync, rmdirSync } from "node:fs";
import { test, type TestContext } from "node:test";
import { setImmediate } from "node:timers/promises";
import { getConfig, setConfig } from "../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import "../../../app/main/swap/requests.js";
import {
  createDepositPartner,
  type DepositPartnerBehaviour,
} from "../../../peers/deposit-partner/index.js";
import { serve } from "../../../peers/serve.js";
import { request } from "../../support/request.js";

/** Each test needs a new wallet, since none is ever forgotten. */
let wallets = 0;
const newWallet = () => `ZxWallet${++wallets}`;

/**
 * The tests look the account up under the bare address, so the handler has to trim these spaces
 * before the address reaches the partner.
 */
const enable = (wallet: string) =>
  request("zavarDd:enable", { zanoAddress: ` ${wallet} `, label: "Savings" });
const refresh = (zanoAddress: string) => request("zavarDd:refresh", { zanoAddress });
const expect = (zanoAddress: string) => request("zavarDd:expectDeposit", { zanoAddress });
const isUp = async () => (await request("zavarDd:health")).data.up;
const readStatus = async (zanoAddress: string) =>
  (await request("zavarDd:status", { zanoAddress })).data;

/**
 * A test can change the partner's behaviour between requests through the returned object. The
 * switch is reset because an earlier test may have left it on.
 */
async function startPartner(t: TestContext, behaviour: DepositPartnerBehaviour = {}) {
  const partner = await serve(createDepositPartner());
  t.after(() => partner.stop());
  Object.assign(partner.behaviour, behaviour);
  setConfig({ zavarPartnerProxyBase: `${partner.url}/`, zavarDirectDepositEnabled: false });
  t.mock.method(console, "warn", () => {});
  return partner;
}

test("a wallet gets its addresses once and keeps them", async (t) => {
  const partner = await startPartner(t);
  const [wallet, other] = [newWallet(), newWallet()];
  assert.deepEqual(await readStatus(wallet), {
    enabled: false,
    proxyConfigured: true,
    account: null,
  });
  const first = await enable(wallet);
  const { label, addresses, fee } = partner.accounts.get(wallet)!;
  assert.ok(first.ok);
  assert.deepEqual([label, first.data.addresses, first.data.fee], ["Savings", addresses, fee]);
  assert.ok((await expect(wallet)).ok);
  assert.match(partner.requests.at(-1)!, /^POST .*\/expect-deposit$/);

  assert.ok((await request("zavarDd:disable")).ok);
  const off = await readStatus(wallet);
  assert.deepEqual(off, { enabled: false, proxyConfigured: true, account: first.data });
  // With connections now being reset, enabling again can only succeed from the saved account, and
  // must give the same answer as the first time.
  partner.behaviour.fails = "resets";
  assert.deepEqual(await enable(wallet), first);
  // The switch counts for the whole configuration, the account for one wallet, so a wallet that
  // was never enabled sees `true` with no account.
  const { enabled, account } = await readStatus(other);
  assert.deepEqual([enabled, account], [true, null]);
});

test("tells accounts apart by ids that are too long for a number", async (t) => {
  const partner = await startPartner(t, { sendsIdsAsNumbers: true, listsAddresses: true });
  const pair = [newWallet(), newWallet()];
  // Both accounts exist before either is refreshed. Parsed as doubles, long ids that differ only
  // in their last digits can become equal, and a lookup could then return the other wallet's
  // addresses.
  for (const wallet of pair) await enable(wallet);
  for (const wallet of pair) {
    const answer = await refresh(wallet);
    const { addresses } = partner.accounts.get(wallet)!;
    assert.deepEqual(answer.ok && answer.data.addresses, addresses);
    assert.deepEqual((await readStatus(wallet)).account?.addresses, addresses);
  }
});

test("a wallet never gets the addresses of another one", async (t) => {
  const partner = await startPartner(t);
  const [first, second] = [newWallet(), newWallet()];
  await enable(first);
  await enable(second);
  const before = await readStatus(second);
  partner.behaviour.mixesUpAccounts = true;
  const answer = await refresh(second);
  assert.ok(!answer.ok && /another wallet/.test(answer.error), JSON.stringify(answer));
  assert.deepEqual(await readStatus(second), before);
  assert.ok((await refresh(first)).ok);
});

test("a refresh keeps what the partner doesn't mention, and another wallet's late account", async (t) => {
  const partner = await startPartner(t);
  const [wallet, late] = [newWallet(), newWallet()];
  await enable(wallet);
  const { account } = await readStatus(wallet);
  const record = partner.accounts.get(wallet)!;
  const { BTC } = record.addresses;
  // The empty address and the fee with a single field must not replace what is saved. The swaps
  // reach the caller of the refresh but don't show up in the saved account.
  Object.assign(record, { addresses: { BTC: "" }, fee: { base_percent: 9 }, swaps: [{ id: 1 }] });
  const empty = await refresh(wallet);
  assert.deepEqual(empty.ok && empty.data.swaps, [{ id: 1 }]);
  assert.deepEqual((await readStatus(wallet)).account, account);

  let answerNow = () => {};
  partner.behaviour.waitsFor = new Promise((resolve) => (answerNow = resolve));
  const { length: asked } = partner.requests;
  const enabling = enable(late);
  // Waits until the partner has received the late wallet's request. Only then is `waitsFor`
  // removed, so that this request stays held while the refresh below goes straight through.
  while (partner.requests.length === asked) await setImmediate();
  delete partner.behaviour.waitsFor;
  Object.assign(record, { addresses: { BTC }, fee: null, min_swap_usd: 7 });
  await refresh(wallet);
  // Released after the refresh has finished. If enabling wrote back a configuration it had read
  // before waiting, the 7 for `minSwapUsd` would be lost here.
  answerNow();
  await enabling;
  assert.deepEqual((await readStatus(wallet)).account, {
    ...account,
    addresses: { BTC },
    minSwapUsd: 7,
  });
  assert.ok((await readStatus(late)).account);
});

test("without a valid reply nothing is saved or switched on, and the page is told why", async (t) => {
  const partner = await startPartner(t);
  const wallet = newWallet();
  // Taken before the mock is installed, since the mock calls it and would otherwise call itself.
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  t.mock.method(AbortSignal, "timeout", (ms: number) => {
    // Dividing by 300 turns the 30 s limit into 100 ms while the partner is silent. The expected
    // error still says 30s, so it must name the limit and not the measured time.
    const isSilent = ["hangs", "stalls"].includes(partner.behaviour.fails as string);
    return timeout(isSilent ? ms / 300 : ms);
  });
  const offline = "Direct Deposit is temporarily offline.";
  const cases: [DepositPartnerBehaviour, status: number | null, error: string][] = [
    [{ fails: "hangs" }, 0, "Direct Deposit service timed out after 30s on /partner/users"],
    [{ fails: "stalls" }, 0, "Direct Deposit service timed out after 30s on /partner/users"],
    [{ fails: "resets" }, 0, "Direct Deposit service unreachable: "],
    [{ fails: { body: "<html>Room number?</html>" } }, 0, "Direct Deposit service unreachable: "],
    [{ fails: { status: 503 } }, 503, offline],
    [{ fails: { status: 502 } }, 502, "Direct Deposit service temporarily unavailable."],
    [{ fails: { status: 418 } }, 418, "Direct Deposit error (HTTP 418)"],
    [{ refuses: { status: 503, reply: { error: "At noon" } } }, 503, offline],
    [
      { refuses: { status: 400, reply: { error: {}, message: "No" } } },
      400,
      "Direct Deposit error (HTTP 400)",
    ],
    [{ hidesIds: true }, null, "Direct Deposit service answered without an account."],
  ];
  for (const [behaviour, status, error] of cases) {
    Object.assign(partner.behaviour, behaviour);
    const answer = await enable(wallet);
    assert.ok(!answer.ok && answer.error.startsWith(error), JSON.stringify([behaviour, answer]));
    assert.equal(answer.status, status);
    // Asked while the behaviour is still in force. A reply that merely lacks an account still
    // shows a working service; the other cases count as down, including the refusal with status
    // 400.
    assert.equal(await isUp(), "hidesIds" in behaviour);
    for (const key of Object.keys(behaviour))
      delete partner.behaviour[key as keyof typeof behaviour];
  }
  const { enabled, account } = await readStatus(wallet);
  assert.deepEqual([enabled, account], [false, null]);
  for (const answer of [await refresh(wallet), await expect(wallet)]) {
    assert.equal(!answer.ok && answer.error, "Direct Deposit isn't enabled for this wallet.");
  }
});

test("a configuration that can't be saved isn't reported as an outage", async (t) => {
  await startPartner(t);
  const wallet = newWallet();
  // Blocks the name under which the file's new version is written first.
  const blocker = `${getUserDataPaths().configPath}.${process.pid}.tmp`;
  const enableInVain = async () => {
    mkdirSync(blocker);
    const answer = await enable(wallet);
    rmdirSync(blocker);
    assert.equal(!answer.ok && answer.status, null);
    assert.equal(getConfig().zavarDirectDepositEnabled, false);
  };
  await enableInVain();
  assert.ok((await enable(wallet)).ok);
  // The second attempt starts from a saved account instead of none, so both ways of enabling have
  // to leave the switch off when saving fails.
  await request("zavarDd:disable");
  await enableInVain();
});
