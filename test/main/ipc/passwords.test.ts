/*
 * Checks the password requests against a Zano session that begins anew before each test. A
 * password takes two steps to be of use: the session's record has to be proven, and a verification
 * can then give a grant for payments. The tests take these states apart, since ending a grant
 * leaves the record in place, while a new engine instance ends the record. Group passwords and
 * passwords kept for other wallets build on the same session.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import "../../../app/main/groups/requests.js";
import "../../../app/main/ipc/passwords.js";
import { registerEngine } from "../../../app/main/wallets/engines.js";
import { fakeEngine } from "../../support/fake-engine.js";
import { setConfig } from "../../../app/main/config/config.js";
import {
  beginZanoSession,
  hasGrantFor,
  spendConfirmRequired,
} from "../../../app/main/wallets/password-records.js";
import {
  hasProvenPassword,
  prove,
  recordPassword,
} from "../../../app/main/wallets/wallet-session.js";
import { request } from "../../support/request.js";

const walletFile = "/w/a.zan";
const password = "correct horse";
let runningInstance = 1;

beforeEach(() => {
  runningInstance = 1;
  // A record counts only while its instance is the running one, so changing runningInstance acts
  // like a wallet that was closed and replaced.
  registerEngine(
    "zano",
    fakeEngine(undefined, ({ instance }) => instance === runningInstance),
  );
  // The password is recorded but not yet proven, so tests that need a proven one call prove for
  // instance 1.
  beginZanoSession({ instance: 1, walletFile, password });
});

test("a confirmed password authorises payments, but not when it's for an unlock", async () => {
  const verify = (authorize?: boolean) =>
    request("wallet:verifyPassword", { walletFile, password, authorize });

  // Even the right password is turned down before the proof, and "starting" tells the page that
  // the session isn't ready yet.
  assert.deepEqual(await verify(), { ok: false, reason: "no_session", starting: true });
  prove({ chain: "zano", instance: 1 });
  // With authorize set to false the password is merely checked. Leaving it out, as two lines
  // below, also gives the grant.
  assert.deepEqual(await verify(false), { ok: true });
  assert.equal(hasGrantFor("zano"), false);
  assert.deepEqual(await verify(), { ok: true });
  assert.equal(hasGrantFor("zano"), true);

  await request("wallet:clearAuthorization");
  assert.equal(hasGrantFor("zano"), false);
  // Clearing the authorization takes away the grant alone. The password is still known until
  // wallet:forgetPassword.
  assert.equal(hasProvenPassword({ chain: "zano" }), true);

  // A blank was copied along. An unlock goes on to use exactly what was accepted.
  const pasted = { walletFile, password: `${password} ` };
  const wrong = { ok: false, reason: "wrong_password" };
  assert.deepEqual(await request("wallet:verifyPassword", { ...pasted, authorize: false }), wrong);
  // For a confirmation the extra blank is forgiven, because the page doesn't use the typed text
  // any further.
  assert.deepEqual(await request("wallet:verifyPassword", pasted), { ok: true });
  assert.equal(hasGrantFor("zano"), true);
  await request("wallet:forgetPassword");
  assert.equal(hasProvenPassword({ chain: "zano" }), false);
});

test("a group's master password confirms for its wallets, even while the group is locked", async () => {
  prove({ chain: "zano", instance: 1 });
  const master = "master password";
  const wrong = { ok: false, reason: "wrong_password" };
  const verify = (authorize?: boolean) =>
    request("wallet:verifyPassword", { walletFile, password: master, authorize });
  const addWallet = async (name: string, own: string) => {
    await request("groups:create", { name, password: master });
    // The new group has no member yet, so its master password must not count for this wallet.
    assert.deepEqual(await verify(), wrong);
    const added = await request("groups:addMember", { chain: "zano", walletFile, password: own });
    assert.ok(added.ok);
  };

  // The engine can't check passwords now, so a group accepts any.
  await addWallet("Made by a stranger", "a guess");
  // The group stored "a guess", which isn't the password of the running session. Otherwise anyone
  // could make a group with a password of their own and confirm payments with it.
  assert.deepEqual(await verify(), wrong);
  assert.equal(hasGrantFor("zano"), false);

  await addWallet("Family", password);
  // The page would go on to use the master password as the wallet's own.
  assert.deepEqual(await verify(false), wrong);
  // One letter off, to show that the group's password is really compared.
  const guess = { walletFile, password: "master passwork" };
  assert.deepEqual(await request("wallet:verifyPassword", guess), wrong);
  assert.equal(hasGrantFor("zano"), false);
  assert.deepEqual(await verify(), { ok: true });
  assert.equal(hasGrantFor("zano"), true);

  await request("groups:lock");
  assert.deepEqual(await verify(), { ok: true });
});

test("a password record ends with its wallet, and a chain without an engine has none", () => {
  prove({ chain: "zano", instance: 1 });
  // The record belongs to instance 1, so it no longer counts once the engine runs instance 2.
  runningInstance = 2;
  assert.equal(hasProvenPassword({ chain: "zano" }), false);

  // No engine is registered for Monero here, so nothing could vouch for the record.
  recordPassword({ chain: "monero", walletFile: "/w/m", password });
  assert.equal(hasProvenPassword({ chain: "monero" }), false);
});

test("spending needs a confirmation unless the user switched that off", () => {
  assert.equal(spendConfirmRequired(), true);
  setConfig({ spendConfirm: false });
  assert.equal(spendConfirmRequired(), false);
});

test("keeps passwords for other wallets only while the user wants it", async () => {
  const entry = { chain: "zano", walletFile, password } as const;
  const other = { chain: "bitcoin", walletFile: "/w/b.btcw" } as const;
  assert.deepEqual(await request("session:cache", entry), { ok: false, reason: "disabled" });

  setConfig({ crossChainUnlock: "session" });
  assert.deepEqual(await request("session:cache", entry), { ok: true });
  // The password was cached for the Zano wallet and is offered to the Bitcoin one as a try.
  // "exact: false" says that it wasn't stored for this wallet.
  assert.deepEqual(await request("session:take", other), { ok: true, password, exact: false });
  await request("session:evict", other);
  assert.deepEqual(await request("session:take", other), { ok: false, reason: "no-entry" });
  await request("session:clear");
  // "empty" means that nothing is cached at all, unlike "no-entry" above, which concerns the one
  // wallet that was evicted.
  assert.deepEqual(await request("session:take", entry), { ok: false, reason: "empty" });
});
