/*
 * Creates, restores and opens Zano wallets and reads out their secrets, and checks the wording of
 * the refusals on the way. Whether two files hold the same wallet is decided by address: addressOf
 * opens a file and asks the running program. New files go beside the wallet that prepareZanoPage
 * made, so a test's names must differ from each other unless a clash is intended.
 */
import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { existsSync, writeFileSync } from "node:fs";
import path from "node:path";
import { type TestContext, test } from "node:test";
import { WRONG_ORDER } from "../../../../app/main/wallets/unlisted-words.js";
import { WALLETS } from "../../../../peers/monero/ready-chain.js";
import { fillDisk } from "../../../support/full-disk.js";
import { request } from "../../../support/request.js";

/**
 * The phrase comes last in the output. Without the trim, a closing line break would make the last
 * item empty: “a\nb\n” has to give “b”.
 */
const lastLine = (output: string) => output.trim().split("\n").at(-1)!;

async function prepare(t: TestContext) {
  const page = await prepareZanoPage(t);
  const folder = path.dirname(page.wallet.walletFile);
  return { ...page, inFolder: (name: string) => path.join(folder, name) };
}

/**
 * Leaves the wallet open. The getaddress call names no file and is answered by whichever wallet is
 * running, so two of these calls must not overlap.
 */
async function addressOf(walletFile: string, password: string): Promise<string> {
  assert.ok((await request("simplewallet:start", { walletFile, password })).ok);
  const answer = await request("wallet:rpc", { method: "getaddress" });
  assert.ok(answer.ok);
  return (answer.data.result as { address: string }).address;
}

test("creates a wallet, and restores it from its seed phrase", async (t) => {
  const { inFolder } = await prepare(t);
  const { LC_ALL = "" } = process.env;
  // The C locale covers only ASCII, while the file name below is Cyrillic and the restored
  // wallets' password has accents. Both must work regardless of the locale.
  process.env.LC_ALL = "C";
  t.after(() => (process.env.LC_ALL = LC_ALL));
  const created = { walletFile: inFolder("Мой кошелёк.zan"), password: "short" };
  const output = "Wallet generated successfully.";
  assert.deepEqual(await request("wallet:generate", created), { ok: true, output });
  const offers = async (walletFile: string) =>
    (await request("wallets:knownAddresses")).find((known) => known.walletFile === walletFile);
  // Asked before the wallet is first opened, so the address must already be known from its
  // creation.
  const offered = await offers(created.walletFile);
  const address = await addressOf(created.walletFile, created.password);
  assert.equal(offered?.address, address);

  const plain = lastLine((await request("wallet:showSeed", created)).output);
  const seedProtectionPassword = "a passphrase";
  const shown = await request("wallet:showSeed", { ...created, seedProtectionPassword });
  const secured = lastLine(shown.output);
  assert.notEqual(plain, secured);

  const unused =
    " The seed phrase isn't protected by a passphrase, so the one you entered was not used.";
  // The first phrase has stray blanks and a line break between two words, as pasted text may, and
  // a passphrase it doesn't need, which is reported but does no harm. The last case shows that a
  // blank after the right passphrase is forgiven.
  const cases = [
    { seedPhrase: ` ${plain.replace(" ", "\n")}\n`, seedPassphrase: "spendkey", note: unused },
    { seedPhrase: secured, seedPassphrase: seedProtectionPassword, note: "" },
    { seedPhrase: secured, seedPassphrase: `${seedProtectionPassword} `, note: "" },
  ];
  for (const [index, { note, ...seed }] of cases.entries()) {
    // Restoring accepts a password with a blank and accents, though creating a wallet refuses
    // both.
    const restored = { walletFile: inFolder(`restored-${index}.zan`), password: "é è" };
    assert.deepEqual(await request("wallet:restore", { ...restored, ...seed }), {
      ok: true,
      output: `Wallet restored successfully.${note}`,
    });
    assert.equal((await offers(restored.walletFile))?.address, address);
    assert.equal(await addressOf(restored.walletFile, restored.password), address);
  }
});

test("creates and restores wallets with a weak password, whatever the program calls its option for that", async (t) => {
  const { wallet, inFolder } = await prepare(t);
  // The variable belongs to the whole process, so later tests would inherit it.
  t.after(() => delete process.env.ZANO_STAND_IN_WEAK_OPTION);
  for (const option of ["allow-unsecure-password", ""]) {
    process.env.ZANO_STAND_IN_WEAK_OPTION = option;
    const created = { walletFile: inFolder(`created-${option}.zan`), password: "short" };
    await request("wallet:generate", created);
    assert.match(await addressOf(created.walletFile, created.password), /^Zx/);
    const restored = { walletFile: inFolder(`restored-${option}.zan`), password: "short" };
    await request("wallet:restore", { ...restored, seedPhrase: wallet.seed });
    // Comparing with the original address shows that the phrase was really used, and not just that
    // some wallet was made.
    assert.equal(await addressOf(restored.walletFile, restored.password), wallet.address);
  }
});

test("refuses what can't become a wallet", async (t) => {
  const { wallet, inFolder } = await prepare(t);
  const walletFile = inFolder("new.zan");
  for (const password of ["with blank", "back\\slash", "accentué"]) {
    await assert.rejects(
      request("wallet:generate", { walletFile, password }),
      /: The password can't contain /,
    );
  }
  // The password is acceptable, which leaves the existing file as the only reason to refuse.
  await assert.rejects(
    request("wallet:generate", { ...wallet, password: "fine" }),
    /^Error: A Zano wallet with that name already exists/,
  );

  // Windows reserves “con” and forbids the question mark, and a leading dot hides a file on Unix.
  // The 51 emoji come to 102 UTF-16 units, or 204 bytes in UTF-8.
  for (const name of ["con", ".hidden", "what?", "😀".repeat(51)]) {
    const unusable = { walletFile: inFolder(`${name}.zan`), password: "fine" };
    await assert.rejects(request("wallet:generate", unusable), /^Error: Wallet name /, name);
    const seedPhrase = wallet.seed;
    await assert.rejects(request("wallet:restore", { ...unusable, seedPhrase }), /: Wallet name /);
  }

  // These attempts share one file name, so the check at the end of the test covers them together:
  // none may leave a file behind.
  const restore = (seedPhrase: string, seedPassphrase?: string) =>
    request("wallet:restore", { walletFile, password: "fine", seedPhrase, seedPassphrase });
  await assert.rejects(restore(" "), { message: "Missing seedPhrase" });
  await assert.rejects(restore("word ".repeat(500)), { message: "Seed phrase is too long" });
  await assert.rejects(restore(wallet.seed, "a\nspendkey"), /unsupported control character/);
  const seedProtectionPassword = "right";
  const shown = await request("wallet:showSeed", { ...wallet, seedProtectionPassword });
  const secured = lastLine(shown.output);
  // A missing passphrase and a wrong one lead to the same advice.
  for (const passphrase of [undefined, "wrong"]) {
    await assert.rejects(restore(secured, passphrase), /seed protection password, check that/);
  }
  // The last phrase is too short.
  const words = wallet.seed.split(" ");
  // The indexes 0 and 24 are reported as words 1 and 25, counted as a user would. Dropping the
  // first word leaves only listed words, so that phrase gets past the spelling check and fails
  // with WRONG_ORDER.
  for (const [phrase, message] of [
    [
      words.with(0, "naturex").with(24, "posible"),
      "Words 1 (“naturex”) and 25 (“posible”) aren't on the English word list. Check their spelling.",
    ],
    [
      WALLETS.alice.seed.split(" "),
      "Most of these words aren't on Zano's English word list. Check their spelling, and whether they belong to a wallet on another network. 25 words are usually a Monero wallet's, or an older Zano wallet's.",
    ],
    [words.slice(1), WRONG_ORDER],
  ] as const) {
    await assert.rejects(restore(phrase.join(" ")), { message });
  }
  // Comes last because the disk stays full for the rest of the test. The phrase is valid, so the
  // lack of space is what stops it.
  fillDisk(t);
  await assert.rejects(restore(wallet.seed), { message: /^The disk is full\. / });
  assert.ok(!existsSync(walletFile));
});

test("says that a file is damaged, not that the password is wrong", async (t) => {
  const { inFolder } = await prepare(t);
  const walletFile = inFolder("copied.zan");
  // An empty file can't confirm or refute a password, so the message must blame the file.
  writeFileSync(walletFile, "");
  await assert.rejects(request("simplewallet:start", { walletFile, password: "right" }), {
    message:
      "The wallet's file, “copied.zan”, is damaged or can't be read. Put a backup of it in its place, or restore the wallet from its seed phrase.",
  });
});

test("shows secrets only for the password", async (t) => {
  const { wallet } = await prepare(t);
  assert.equal(lastLine((await request("wallet:showSeed", wallet)).output), wallet.seed);
  const view = await request("wallet:showKeys", { ...wallet, power: "view" });
  const spend = await request("wallet:showKeys", { ...wallet, power: "spend" });
  const keys = [view.secret, view.public, spend.secret, spend.public];
  // Four different values show that no key is returned in place of another, such as a view key for
  // a spend key.
  assert.equal(new Set(keys).size, 4);
  for (const key of keys) assert.match(key, /^[0-9a-f]{64}$/);

  // Pages recognise a wrong password by these words, even when it is one of them.
  await assert.rejects(
    request("wallet:showSeed", { ...wallet, password: "password" }),
    /^Error: show_seed failed \(exit 1\)\.[^]*invalid password/,
  );
});
