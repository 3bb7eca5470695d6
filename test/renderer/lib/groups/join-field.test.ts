// The group field in the forms that Bitcoin, Ethereum and Monero share.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { openBitcoinPage, PASSWORD } from "../../../support/bitcoin-page.js";

/**
 * The cast to a pair assures TypeScript that both groups exist, since `map` returns an array of
 * any length.
 */
const [PERSONAL, FAMILY] = ["Personal", "Family"].map((name) => ({
  file: `/groups/${name}.qwgroup`,
  name,
  updatedAt: 1,
  active: false,
})) as [Group, Group];
type Group = { file: string; name: string; updatedAt: number; active: boolean };

/**
 * Serves as a filter for `written` and, by its order, as the expected sequence of a successful
 * creation.
 */
const WRITING = ["groupsUnlock", "generateWallet", "groupsAddMember", "openWallet"];

/** The main process's answers about the groups. */
function answers(unlocked: Group | null) {
  // `unlocked` must be one of the two constants or null, because the active group is found by
  // identity and a copy would match none.
  return {
    groupsList: {
      ok: true,
      groups: [FAMILY, PERSONAL].map((group) => ({ ...group, active: group === unlocked })),
    },
    groupsStatus: unlocked
      ? { ok: true, active: true, file: unlocked.file, name: unlocked.name, members: [] }
      : { ok: true, active: false },
    groupsAddMember: { ok: true },
  };
}
const set = (page: Page, given: object) =>
  page.evaluate((changed) => void Object.assign(engine.answers, changed), given);

async function openForm(unlocked: Group | null): Promise<Page> {
  const page = await openBitcoinPage({ answers: answers(unlocked) });
  await page.waitForSelector("#welcomeView:not(.hidden)");
  await page.click("#btnWelcomeCreate");
  await page.waitForSelector("#createGroupField:not([hidden])");
  // Typing leaves the focus in the second password field, so Enter submits the form.
  for (const id of ["createPassword", "createPassword2"]) await page.type(`#${id}`, PASSWORD);
  return page;
}

/** Presses Enter and waits for the form to show this error. */
async function submit(page: Page, problem: string): Promise<void> {
  await page.keyboard.press("Enter");
  await page.waitForFunction(
    (text) => document.getElementById("createLog")!.textContent === text,
    {},
    problem,
  );
  // The field gets the focus back a moment before its text is selected.
  await page.waitForFunction(() => {
    // Typing after `submit` therefore replaces the old password. An empty field passes too, as
    // both ends of its selection are 0.
    const field = document.getElementById("createGroupPassword") as HTMLInputElement;
    const isSelected = field.selectionStart === 0 && field.selectionEnd === field.value.length;
    return document.activeElement === field && isSelected;
  });
}

/** The calls that unlock a group or write something, in order. */
const written = (page: Page) =>
  page.evaluate(
    (names) => engine.calls.filter(([method]) => names.includes(method)).map(([name]) => name),
    WRITING,
  );

test("unlocks the chosen group before writing anything, and then adds the wallet to it", async () => {
  const page = await openForm(PERSONAL);
  await page.click("#createGroup button");
  await page.click(`#createGroup [data-value="${FAMILY.file}"]`);
  assert.match(
    await page.$eval("#createGroupHint", (hint) => hint.textContent),
    /^Unlocks “Family” and .* “Personal” will be locked\.$/,
  );
  await submit(page, "Enter the master password for “Family” to add this wallet to it.");
  // Without a master password not even an unlock is attempted.
  assert.deepEqual(await written(page), []);

  await set(page, { groupsUnlock: { ok: false, reason: "bad-password" } });
  await page.keyboard.type("wrong");
  await submit(page, "Wrong master password for “Family”.");

  // Holds the unlock, so that the group's state can change between the request and its answer.
  await page.evaluate(() => void (engine.held = ["groupsUnlock"]));
  await set(page, { groupsUnlock: { ok: true, active: true } });
  // The wrong password is selected, so typing replaces it.
  await page.keyboard.type("right");
  await page.keyboard.press("Enter");
  await page.waitForFunction(
    () => engine.calls.filter(([method]) => method === "groupsUnlock").length === 2,
  );
  // By the time the unlock is answered, Family must be reported as the unlocked group, or the
  // wallet couldn't join it.
  await set(page, answers(FAMILY));
  await page.evaluate(() => engine.answer("groupsUnlock"));
  await page.waitForSelector("#seedBackupView:not(.hidden)");
  // The first unlock is the one with the wrong password. Nothing was written until the second had
  // succeeded.
  assert.deepEqual(await written(page), ["groupsUnlock", ...WRITING]);
  // Takes the last call of each method, which skips the unlock with the wrong password.
  const [unlocking, joining] = await page.evaluate(() =>
    ["groupsUnlock", "groupsAddMember"].map(
      (name) => engine.calls.findLast(([method]) => method === name)![1],
    ),
  );
  assert.deepEqual(unlocking, { file: FAMILY.file, password: "right" });
  const walletFile = "/wallets/wallet.btcw";
  // The group receives the wallet's own password, not the master password.
  assert.deepEqual(joining, { chain: "bitcoin", walletFile, password: PASSWORD });
  assert.equal(await page.$(".joinNotice"), null);
  assert.equal(
    await page.$eval("#createGroupPassword", (field) => (field as HTMLInputElement).value),
    "",
  );
});

test("creates no wallet for a group that can't be opened", async () => {
  const page = await openForm(null);
  const groups = [{ ...FAMILY, fault: "damaged" }];
  await set(page, { groupsList: { ok: true, groups } });
  // Makes the open form read the groups again, as its first list had no fault.
  await page.evaluate(() => dispatchEvent(new Event("zuderud-eviduv:groups-changed")));
  await page.waitForSelector("#createGroup .warning");
  await page.click("#createGroup button");
  await page.click(`#createGroup [data-value="${FAMILY.file}"]`);
  assert.match(
    await page.$eval("#createGroupHint", (hint) => hint.textContent),
    /damaged and can't be opened/,
  );
  // Brings the focus back from the list of groups to a field, where Enter submits the form.
  await page.click("#createPassword2");
  await page.keyboard.press("Enter");
  await page.waitForFunction(() =>
    document.getElementById("createLog")!.textContent.includes("“Family” can't be opened."),
  );
  assert.deepEqual(await written(page), []);
});

test("asks again for a group that has been locked, or says that the wallet didn't join it", async () => {
  const page = await openForm(PERSONAL);
  // Personal was unlocked when the form opened but is locked by the time it is submitted, so the
  // form can't rely on what it read first.
  await set(page, answers(null));
  await submit(page, "Enter the master password for “Personal” to add this wallet to it.");

  await set(page, answers(PERSONAL));
  // Pauses after the group has been accepted and before the wallet exists, so the groups can
  // change in between.
  await page.evaluate(() => void (engine.held = ["generateWallet"]));
  await page.keyboard.press("Enter");
  await page.waitForFunction(() => engine.calls.some(([method]) => method === "generateWallet"));
  // Another group is unlocked by now, and the wallet must not join that one.
  await set(page, answers(FAMILY));
  await page.evaluate(() => engine.answer("generateWallet"));
  await page.waitForSelector("#seedBackupView:not(.hidden)");
  // The wallet is still created and opened, but `groupsAddMember` is missing: an unlocked Family
  // is no substitute for Personal.
  assert.deepEqual(await written(page), ["generateWallet", "openWallet"]);
  assert.match(
    await page.$eval(".joinNotice", (notice) => notice.textContent),
    /Wallet not added to “Personal”\s*The group is locked\. Unlock it again\. The wallet itself/,
  );
});
