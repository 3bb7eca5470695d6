import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { createWalletSessions, GRANT_TTL_MS } from "../../../app/main/wallets/wallet-session.js";

const zanoFile = "/wallets/a.zan";
const zano = { chain: "zano", walletFile: zanoFile, password: "right", instance: 1 } as const;
const ethereum = { chain: "ethereum", walletFile: "/wallets/e.ethw", password: "ether" } as const;

test("a confirmation gives a grant of 60 seconds for that wallet alone", () => {
  let time = 1_000;
  const sessions = createWalletSessions({ now: () => time });
  sessions.recordPassword(ethereum);
  sessions.recordPassword(zano);
  const verified = sessions.verify({ walletFile: "/wallets/../wallets/a.zan", password: "right" });
  assert.deepEqual(verified, { ok: true, chain: "zano", walletFile: path.resolve(zanoFile) });
  assert.equal(sessions.hasGrant({ chain: "zano" }), false);

  assert.equal(sessions.grant(zano), true);
  assert.equal(sessions.grant({ chain: "zano", walletFile: "/wallets/b.zan" }), false);
  assert.equal(sessions.hasGrant({ chain: "ethereum" }), false);
  time -= 1;
  assert.equal(sessions.hasGrant({ chain: "zano" }), false, "the clock was set back");
  time += GRANT_TTL_MS;
  assert.equal(sessions.hasGrant({ chain: "zano", walletFile: zanoFile }), true);
  time += 1;
  assert.equal(sessions.hasGrant({ chain: "zano" }), false);
});

test("finds no grant for an empty or different wallet file", () => {
  const sessions = createWalletSessions();
  sessions.recordPassword(zano);
  sessions.grant(zano);
  assert.equal(sessions.hasGrant({ chain: "zano" }), true);
  for (const walletFile of [undefined, null, "", "  ", 7, "/wallets/b.zan"]) {
    assert.equal(sessions.hasGrant({ chain: "zano", walletFile }), false);
    assert.equal(sessions.hasProvenPassword({ chain: "zano", walletFile }), false);
  }
});

test("says why a password isn't confirmed", () => {
  const sessions = createWalletSessions();
  const verify = (password?: unknown, walletFile: unknown = zanoFile) =>
    sessions.verify({ walletFile, password });
  assert.deepEqual(verify("right"), { ok: false, reason: "no_session" });

  sessions.begin(zano);
  for (const password of ["right", "wrong", undefined]) {
    assert.deepEqual(verify(password), { ok: false, reason: "no_session", starting: true });
  }
  assert.deepEqual(verify("ether", ethereum.walletFile), { ok: false, reason: "no_session" });
  assert.deepEqual(sessions.compareStart(zano), { instance: 1, matches: true });
  assert.equal(sessions.compareStart({ ...zano, password: "wrong" })?.matches, false);
  assert.equal(sessions.compareStart({ ...zano, walletFile: "/wallets/b.zan" }), null);

  assert.equal(sessions.prove(zano), true);
  assert.deepEqual(verify("wrong"), { ok: false, reason: "wrong_password" });
  assert.deepEqual(verify(""), { ok: false, reason: "empty" });
  assert.deepEqual(verify(["right"]), { ok: false, reason: "empty" });
  assert.deepEqual(verify("ether", ethereum.walletFile), { ok: false, reason: "wallet_changed" });
  assert.deepEqual(verify("right", " "), { ok: false, reason: "wallet_changed" });
});

test("a new record ends every grant and keeps the other chains' records", () => {
  const sessions = createWalletSessions();
  sessions.recordPassword(ethereum);
  sessions.grant(ethereum);
  assert.deepEqual(sessions.begin({ ...zano, password: "" }), { ok: false });
  assert.deepEqual(sessions.begin({ ...zano, walletFile: " " }), { ok: false });
  assert.equal(sessions.hasGrant({ chain: "ethereum" }), true);
  sessions.begin(zano);
  assert.equal(sessions.hasGrant({ chain: "ethereum" }), false);
  assert.equal(sessions.hasProvenPassword(ethereum), true);
});

test("news of an earlier opening doesn't affect the current one", () => {
  const sessions = createWalletSessions();
  sessions.begin(zano);
  sessions.begin({ ...zano, instance: 2 });
  assert.equal(sessions.prove({ chain: "zano", instance: 1 }), false);
  assert.equal(sessions.hasProvenPassword({ chain: "zano" }), false);
  sessions.forgetPassword({ chain: "zano", instance: 1 });
  assert.equal(sessions.findOpenWallet("zano")?.instance, 2);
  sessions.forgetPassword({ chain: "zano" });
  assert.equal(sessions.findOpenWallet("zano"), null);

  const first = sessions.recordPassword(ethereum);
  const second = sessions.recordPassword(ethereum);
  assert.deepEqual(
    [first, second],
    [
      { ok: true, instance: 1 },
      { ok: true, instance: 2 },
    ],
  );
});

test("a wallet that is gone, or whose engine can't be asked, loses its record", () => {
  const checks = {
    closed: () => false,
    failing: () => {
      throw new Error("no state");
    },
    vague: () => "yes" as unknown as boolean,
  };
  for (const [name, isOpen] of Object.entries(checks)) {
    const sessions = createWalletSessions();
    sessions.recordPassword(zano);
    sessions.grant(zano);
    sessions.configure({ isOpen });
    assert.equal(sessions.hasGrant({ chain: "zano" }), false, name);
    sessions.configure({ isOpen: () => true });
    assert.equal(sessions.findOpenWallet("zano"), null, name);
  }
});

test("letter case tells wallet files apart except on Windows", () => {
  for (const [platform, isSame] of [
    ["win32", true],
    ["linux", false],
    ["darwin", false],
  ] as const) {
    const sessions = createWalletSessions({ platform });
    sessions.recordPassword(zano);
    assert.equal(
      sessions.hasProvenPassword({ chain: "zano", walletFile: "/Wallets/A.ZAN" }),
      isSame,
      platform,
    );
  }
});
