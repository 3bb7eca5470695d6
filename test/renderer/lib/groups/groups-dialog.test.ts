/*
 * Drives the wallet group dialog in a browser page through its buttons, fields and visible text,
 * while `engine` supplies prepared answers and records the calls made to it. Before each test a
 * page is opened whose `host` callbacks record opened wallets and play the lock state. A test sets
 * its answers, acts, waits with `sees` for the outcome, and reads `engine.calls` to prove what was
 * or wasn't requested. Answers must be in place before the click that needs them. A method listed
 * in `engine.held` stays pending until `engine.answer` releases it, which leaves time to act in
 * the middle of a call.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type { Page } from "puppeteer-core";
import { openBitcoinModules } from "../../../support/bitcoin-page.js";
import type * as modules from "./groups-modules.js";

/**
 * Exists only inside the browser page, so it can be used in `page.evaluate` callbacks but not
 * directly in a test.
 */
declare const groups: typeof modules;
declare global {
  /** The state of the page behind the dialog, and the wallets opened from the dialog. */
  var host: { isUnlocked: boolean; canLock: boolean; opened: string[] };
}

const wallet = {
  chain: "bitcoin",
  walletFile: "/wallets/Savings.btcw",
  verified: true,
  addedAt: 1,
};
/**
 * Has the shape of several answers at once: the tests return it for the status, and also after
 * unlocking, creating or changing the password.
 */
const group = {
  ok: true,
  active: true,
  file: "/groups/Personal.qwgroup",
  name: "Personal",
  members: [{ ...wallet, exists: true }],
};
/**
 * Inactive, although `group` is active, so the list shows the button "Personal Unlock" for it.
 */
const entry = { file: group.file, name: group.name, updatedAt: 1, active: false };
const locked = { ok: true, active: false };

let page: Page;

beforeEach(async () => {
  // Only the list and the status get an answer here. A test that sets no others expects the dialog
  // to report those calls as failures.
  page = await openBitcoinModules("../lib/groups/groups-modules.ts", "groups", {
    answers: { groupsList: { ok: true, groups: [entry] }, groupsStatus: group },
    config: { ethereum: {} },
  });
  await page.evaluate(() => {
    // Set on the page's own global object, because the callbacks below run there and read it each
    // time they are called.
    globalThis.host = { isUnlocked: false, canLock: true, opened: [] };
    groups.initGroupsUiHost({
      openWalletHere: (file) => host.opened.push(file),
      getCurrentWalletFile: () => "",
      hasActiveSession: () => host.isUnlocked,
      lockWallet() {
        // Logged among the engine's calls, so that a test can compare the order of locking and
        // creating.
        engine.calls.push(["lockWallet"]);
        // With `canLock` false the wallet stays unlocked after the attempt, which is how a failed
        // lock is played.
        host.isUnlocked = !host.canLock;
      },
    });
  });
});

type Options = Parameters<typeof modules.openGroupsDialog>[0];

/**
 * The options travel as an argument because a function evaluated in the page can't see the test's
 * variables.
 */
const open = (options?: Options) =>
  page.evaluate((given) => groups.openGroupsDialog(given), options);
/**
 * Merges into the present answers, so methods that aren't named keep theirs. `void` keeps the
 * whole answers object from being sent back.
 */
const answerWith = (answers: Record<string, unknown>) =>
  page.evaluate((given) => void Object.assign(engine.answers, given), answers);
const calls = () => page.evaluate(() => engine.calls.map(([method]) => method));

/** Clicks a button by its text or tooltip. */
const click = (name: string) =>
  page.locator(`#groupsDialog ::-p-aria([name="${name}"][role="button"])`).click();

/** Waits until the dialog shows this text. */
async function sees(text: string): Promise<void> {
  // Checks again after each change of the document. A missing or closed dialog counts as not yet,
  // so a text that never comes fails the test by timeout.
  await page.waitForFunction(
    (wanted) => {
      const dialog = document.querySelector<HTMLDialogElement>("#groupsDialog");
      return dialog?.open && dialog.innerText.includes(wanted);
    },
    { polling: "mutation" },
    text,
  );
}

async function openDeletion(): Promise<void> {
  // Needs the manage view on screen. Deletion is taken to be the last item of the menu, so an item
  // added after it would break this helper.
  await click("Group options");
  await page.click("#groupsDialog [role=menuitem]:last-child");
  await sees("Delete the group Personal?");
}

async function typePassword(password: string): Promise<void> {
  await page.type("#groupOwnPassword", password);
  await page.keyboard.press("Enter");
}

async function fillNewGroup(): Promise<void> {
  await sees("New Wallet Group");
  // The spaces around the name are deliberate: a later test expects "Family" without them in the
  // request.
  await page.type("#newGroupName", " Family ");
  await page.type("#newGroupPassword", "master");
  await page.type("#newGroupConfirmation", "master");
}

test("reports a failure, and keeps the group on screen", async () => {
  await open({ view: "manage" });
  await sees("1 wallet unlocks with this group's master password.");
  await click("Lock Group");
  await sees("The group could not be locked and may still be unlocked. Try again.");
  await click("Remove Savings from group");
  await sees("Remove this wallet from Personal?");
  await typePassword("its own");
  await sees("Couldn't check the password.");
  // The check now succeeds while the removal still has no answer, so the next message must come
  // from the removal itself.
  await answerWith({ groupsCheckOwnPassword: { ok: true, opens: true } });
  await typePassword("its own");
  await sees("Password known");
  await click("Remove Wallet");
  await sees("Couldn't remove the wallet.");
  await click("Cancel");

  await openDeletion();
  await typePassword("its own");
  await sees("Password known");
  // This failure carries a message of its own, and the dialog must show that instead of a general
  // sentence.
  await answerWith({ groupsDelete: { ok: false, reason: "EBUSY", message: "The disk is busy" } });
  await click("Delete Group");
  await sees("The disk is busy");
  // With the status now locked, cancelling must lead to the list, where the group has to be
  // unlocked again.
  await answerWith({ groupsStatus: locked });
  await click("Cancel");
  await click("Personal Unlock");
  await sees("Unlock Group");
});

test("says that a master password still opens the wallets that have it as their own", async () => {
  // Expected in two places: when a wallet is removed with the master password, and after the
  // master password has been changed.
  const advice =
    "Whoever knows it can still open this wallet. To shut them out, send the money to a new wallet.";
  const { chain, walletFile } = wallet;
  // `stillOpened` names a wallet by chain and file alone, without the other fields of a member.
  await answerWith({
    groupsCheckOwnPassword: { ok: true, opens: true, isMasterPassword: true },
    groupsChangePassword: { ...group, stillOpened: [{ chain, walletFile }] },
  });
  await open({ view: "manage" });
  await click("Remove Savings from group");
  await typePassword("master");
  await sees(advice);
  await click("Cancel");
  await click("Group options");
  // The `click` helper finds only elements with the role of a button, so a menu item needs its own
  // selector.
  await page.locator("#groupsDialog [role=menuitem] ::-p-text(Change master password)").click();
  await sees("Current master password");
  await page.type("#groupCurrentPassword", "master");
  await page.type("#groupNewPassword", "next");
  await page.type("#groupNewConfirmation", "next");
  await page.keyboard.press("Enter");
  await sees(advice);
});

test("deletes a group once the user can open each of its wallets, or accepts that they can't", async () => {
  // The second wallet's file no longer exists, so the deletion has to cope with both a wallet that
  // is there and one that is gone.
  const members = [
    { ...wallet, exists: true },
    { ...wallet, walletFile: "/wallets/Gone.btcw", exists: false },
  ];
  await answerWith({
    groupsStatus: { ...group, members },
    groupsCheckOwnPassword: { ok: true, opens: false },
  });
  const canDelete = () =>
    page.$eval("#groupsDialog .danger", (button) => !(button as HTMLButtonElement).disabled);
  await open({ view: "manage" });
  await openDeletion();
  await typePassword("a guess");
  await sees("This password opens none of these wallets.");
  // The wrong guess is cleared, so the next password isn't appended to it. The tag in the selector
  // gives `input` its type, and with it `value`.
  assert.equal(await page.$eval("input#groupOwnPassword", (input) => input.value), "");
  await page.click("#groupsDialog [type=checkbox]");
  // The ticked box isn't enough while no password has opened the wallet that still exists.
  assert.equal(await canDelete(), false);

  // Null means that the check couldn't decide, which must not count as a password that opens the
  // wallet.
  await answerWith({ groupsCheckOwnPassword: { ok: true, opens: null } });
  await typePassword("its own");
  await sees("The password can't be checked until this wallet has been opened once.");
  assert.equal(await canDelete(), false);
  await answerWith({
    groupsCheckOwnPassword: { ok: true, opens: true, ownPassword: "of  that day" },
  });
  await typePassword("master");
  await sees("Write down its password: of  that day");
  assert.equal(await canDelete(), true);
  // Proving the password only enables the button; nothing is deleted until it is clicked.
  assert.ok(!(await calls()).includes("groupsDelete"));
  await page.keyboard.press("Escape");
  // Closing must also empty the dialog, which has just shown a password in plain text.
  await page.waitForFunction(() => !document.querySelector("#groupsDialog")!.hasChildNodes());
});

test("a wallet that was replaced by another can be added again, or removed with the master password", async () => {
  const entries = ["Savings", "Remade"].map((name) => ({
    name,
    walletFile: `/wallets/${name}.btcw`,
  }));
  const members = [
    { ...wallet, exists: true },
    { ...wallet, walletFile: entries[1]!.walletFile, exists: true, isReplaced: true },
  ];
  // The password is the group's master password and yet doesn't open the file, because another
  // wallet has taken its place.
  await answerWith({
    groupsStatus: { ...group, members },
    listAllWallets: { bitcoin: entries },
    groupsCheckOwnPassword: { ok: true, opens: false, isMasterPassword: true },
  });
  await open({ view: "manage" });
  await click("Add a Wallet…");
  await sees("This wallet's password");
  const offered = await page.$eval(
    "#groupWalletFile",
    (field) => (field as HTMLElement).dataset.value,
  );
  // Savings is already a proper member, so the replaced wallet is the one offered, even though it
  // is in the group too.
  assert.equal(offered, entries[1]!.walletFile);
  await click("Cancel");
  await click("Remove Remade from group");
  await typePassword("master");
  await sees("The group has an old password for this wallet, which no longer opens it.");
  await page.click("#groupsDialog [type=checkbox]");
  await click("Remove Wallet");
  // The removal has no answer, so this failure shows that the form did let the request through.
  await sees("Couldn't remove the wallet.");
});

test("unreadable groups don't look like none", async () => {
  // This answer has neither `ok` nor a list, and must not be taken for an empty list.
  await answerWith({ groupsList: { error: "refused" } });
  await open();
  await sees("Your wallet groups couldn't be read.");
  await answerWith({ groupsList: { ok: true, groups: [] } });
  await open();
  await sees("No groups yet.");
});

test("deletes a group whose master password is forgotten after a question", async () => {
  await open();
  await click("Personal Unlock");
  await sees("Forgot the master password?");
  // Names are matched whole: the one with the ellipsis asks first, the one without it deletes.
  await click("Delete Group…");
  await sees("Only the group is deleted.");
  await click("Cancel");
  // Cancelling returns to the view the question came from, not to the list.
  await sees("Unlock Group");
  await click("Delete Group…");
  await sees("Delete the group Personal?");
  assert.ok(!(await calls()).includes("groupsDelete"));
  const keptAs = `${group.file}.deleted-1`;
  // The list changes along with the deletion, since the dialog shows it again under "All Groups".
  await answerWith({ groupsDelete: { ok: true, keptAs }, groupsList: { ok: true, groups: [] } });
  await click("Delete Group");
  await sees(keptAs);
  await click("All Groups");
  await sees("No groups yet.");
});

test("explains why a group can't be opened, and deletes a damaged one after a question", async () => {
  const faulty = (fault: string) => ({ ok: true, groups: [{ ...entry, fault }] });
  await answerWith({ groupsList: faulty("unreadable") });
  await open();
  await click("Personal Can't be read Details");
  await sees("can't be read at the moment, but it may be fine");
  await sees(entry.file);
  // A file that can't be read at the moment may be fine, so deletion isn't offered here, unlike
  // for a damaged one below.
  assert.equal(await page.$("#groupsDialog ::-p-text(Delete Group…)"), null);

  await answerWith({ groupsList: faulty("damaged"), groupsDelete: { ok: true } });
  await click("All Groups");
  await click("Personal Damaged Details");
  await sees("each still opens with its own password");
  await click("Delete Group…");
  await sees("Delete the group Personal?");
  assert.ok(!(await calls()).includes("groupsDelete"));
  await answerWith({ groupsList: { ok: true, groups: [] } });
  await click("Delete Group");
  await sees("No groups yet.");
});

test("an unlock opens a wallet only if its dialog is still open", async () => {
  const { file, name } = group;
  const unlock = { view: "unlock", file, name, opensWallet: true } as const;
  await answerWith({ groupsUnlock: group });
  // The closed round comes first, so a wallet wrongly opened by it would already be in `opened`
  // when the second round is checked.
  for (const isClosed of [true, false]) {
    await page.evaluate(() => (engine.held = ["groupsUnlock"]));
    await open(unlock);
    await sees("Unlock Group");
    await page.type("#groupPassword", "master");
    await page.keyboard.press("Enter");
    await sees("Unlocking…");
    await page.evaluate((closes) => {
      // Closing and answering happen in one step in the page, so the answer can't arrive before
      // the dialog is closed.
      if (closes) document.querySelector<HTMLDialogElement>("#groupsDialog")!.close();
      engine.answer("groupsUnlock");
    }, isClosed);
  }
  await page.waitForFunction(() => host.opened.length > 0);
  // One entry for two unlocks: the closed round adds nothing, the open round adds Savings.
  assert.deepEqual(await page.evaluate(() => host.opened), [wallet.walletFile]);
  assert.equal(await page.$("#groupsDialog[open]"), null);

  // The unlock still succeeds, but the status now says that the file is gone, so the dialog must
  // say so.
  await answerWith({ groupsStatus: { ...group, members: [{ ...wallet, exists: false }] } });
  await page.evaluate(() => (engine.held = []));
  await open(unlock);
  await sees("Unlock Group");
  await page.type("#groupPassword", "master");
  await page.keyboard.press("Enter");
  await sees("missing");
});

test("closing the dialog clears its passwords, but not those typed after reopening it", async () => {
  const field = "input#newGroupPassword";
  await open({ view: "create" });
  await fillNewGroup();
  await page.keyboard.press("Escape");
  await page.waitForFunction(() => !document.querySelector("#groupsDialog")!.hasChildNodes());

  await open({ view: "create" });
  await fillNewGroup();
  // The `close` event is delivered later than `close()` returns, so reopening at once lets it
  // arrive at the new form. Waiting for a frame gives it time to do so before anything is typed.
  await page.evaluate(async () => {
    document.querySelector<HTMLDialogElement>("#groupsDialog")!.close();
    groups.openGroupsDialog({ view: "create" });
    await new Promise(requestAnimationFrame);
  });
  assert.equal(await page.$eval(field, (input) => input.value), "");
  await page.type(field, "typed anew");
  assert.equal(await page.$eval(field, (input) => input.value), "typed anew");
});

test("a click beside a form keeps what the user has typed, and closes any other view", async () => {
  await open({ view: "create" });
  await fillNewGroup();
  // A point near the window's left edge, beside the dialog.
  await page.mouse.click(5, 300);
  const confirmation = "input#newGroupConfirmation";
  assert.equal(await page.$eval(confirmation, (input) => input.value), "master");
  await click("Back");
  // The form must be gone first, or the next click would still be kept from closing the dialog.
  await page.waitForSelector(confirmation, { hidden: true });
  await page.mouse.click(5, 300);
  await page.waitForSelector("#groupsDialog[open]", { hidden: true });
});

test("refuses a master password that doesn't suit a new Zano wallet only if one is to be created", async () => {
  await open({ view: "create", defaultChains: ["zano"] });
  await fillNewGroup();
  // Both passwords become "master " with a space at the end, so they still match and only the
  // space is at fault.
  for (const id of ["newGroupConfirmation", "newGroupPassword"]) await page.type(`#${id}`, " ");
  const problem = "The password of a new Zano wallet can't contain spaces.";
  await sees(problem);
  await click("Create Group");
  await sees(problem);
  // Unticks Zano, which was preselected. The rule about spaces no longer applies, but a space at
  // the end still stops the first click.
  await page.click("#groupsDialog [name=zano]");
  await click("Create Group");
  await sees("The password ends with a space.");
  assert.ok(!(await calls()).includes("groupsCreate"));
  await answerWith({ groupsCreate: group });
  // The passwords become "master key". The space is now inside, which is fine without a Zano
  // wallet.
  for (const id of ["newGroupConfirmation", "newGroupPassword"]) await page.type(`#${id}`, "key");
  await click("Create Group");
  await page.waitForFunction(() => engine.calls.some(([method]) => method === "groupsCreate"));
});

test("creates the wallets after locking the open one, and never behind a closed dialog", async () => {
  await page.evaluate(() => Object.assign(host, { isUnlocked: true, canLock: false }));
  await open({ view: "create", defaultChains: ["ethereum"] });
  await fillNewGroup();
  await click("Create Group");
  await sees("This locks the wallet that's currently open. Click again to continue.");
  // Changing the selection withdraws the question, so the user has to be asked again.
  await page.click("#groupsDialog [name=zano]");
  // The line break tells this label from "Lock & Create Group", which contains the same words.
  await sees("\nCreate Group");
  await click("Create Group");
  await click("Lock & Create Group");
  await sees("Couldn't lock the current wallet. Lock it manually, then try again.");
  assert.ok(!(await calls()).includes("groupsCreate"));

  await answerWith({ groupsCreate: group });
  await page.evaluate(() => {
    host.canLock = true;
    engine.held = ["groupsCreate"];
    // Forgets the failed attempt, so the comparison below covers just the calls of this one.
    engine.calls = [];
  });
  await click("Lock & Create Group");
  await sees("Creating…");
  // The lock comes before the creation, and the name has lost its outer spaces.
  assert.deepEqual(await page.evaluate(() => engine.calls), [
    ["lockWallet"],
    ["groupsCreate", { name: "Family", password: "master" }],
  ]);
  const left = await page.evaluate(async () => {
    const dialog = document.querySelector<HTMLDialogElement>("#groupsDialog")!;
    dialog.close();
    engine.answer("groupsCreate");
    // Runs before the dialog's own listener.
    await new Promise((done) => dialog.addEventListener("close", done, { capture: true }));
    return dialog.querySelector("h2")?.textContent;
  });
  // The old heading shows that the late answer didn't move the closed dialog on to creating
  // wallets.
  assert.equal(left, "New Wallet Group");
});
