// Opening, locking and switching wallets through the page's controls, with answers that arrive late.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { openBitcoinPage, PASSWORD, WALLET } from "../../support/bitcoin-page.js";
import { openWalletForm, pickWallet } from "../../support/wallet-chooser.js";

/**
 * The second wallet of most tests. Its path doubles as the title attribute by which the welcome
 * list's entries are found.
 */
const OTHER = "/wallets/Other.btcw";
/**
 * Carries a code as well as a text. The page answers it with its own wording, "Incorrect password.
 * Please try again.", whereas an error without a code, such as "The disk is full", is shown as it
 * stands.
 */
const WRONG = { error: "Wrong password (or corrupt wallet file)", code: "bad-password" };

/**
 * Derives each name from its path by cutting 9 characters off the front and 5 off the end, so
 * "/wallets/Other.btcw" gives "Other".
 */
const wallets = [WALLET, OTHER].map((walletFile) => ({
  name: walletFile.slice("/wallets/".length, -".btcw".length),
  walletFile,
}));

/** The page after a start: it asks for the last wallet's password. */
const open = (lastWalletPath = WALLET, answers = {}) =>
  openBitcoinPage({
    config: { bitcoin: { lastWalletPath, electrumServers: [], autoSelectNode: true } },
    answers: { listWallets: wallets, ...answers },
  });

/** What the user sees. */
const look = (page: Page) =>
  page.evaluate(() => {
    // Defined inside the callback because that runs in the browser, where nothing from this
    // module's scope exists.
    const text = (id: string) => document.getElementById(id)!.textContent;
    // Takes the first view that isn't hidden, and throws if there is none, even when the unlock
    // overlay covers it.
    const view = document.querySelector(".view:not(.hidden)")!.id;
    const isAsked = document.querySelector("#unlockOverlay:not(.hidden)") !== null;
    // The lock button is visible just while a wallet is open, so it tells an open wallet from one
    // that is merely being asked about.
    const isOpen = !document.getElementById("navLock")!.hidden;
    // The overlay takes precedence over the view beneath. With "Other" as label and "Password
    // required." in the log this gives "Other? Password required."; with an empty log, trim drops
    // the trailing blank and leaves "Other?".
    const shown = isAsked ? `${text("unlockWalletLabel")}? ${text("unlockLog")}`.trim() : view;
    return isOpen ? `${shown} (${text("sidebarWalletName")} is open)` : shown;
  });

/**
 * Returns the matching calls as [method, argument] pairs in the order in which they were made, not
 * in the order of the names given. Tests rely on this to check sequences across several methods.
 */
const calls = (page: Page, ...methods: string[]) =>
  page.evaluate(
    (names) => engine.calls.filter(([method]) => names.includes(method)).map((call) => call),
    methods,
  );
/**
 * Keeps calls to these methods pending until answer() releases them. The list replaces the
 * previous one instead of adding to it, so name all the methods in one call.
 */
const hold = (page: Page, ...methods: string[]) =>
  page.evaluate((held) => void (engine.held = held), methods);
/**
 * Releases one held call, the oldest first: with two openings pending, the first answer goes to
 * the first attempt. Without a value the call gets its usual result, which for openWallet is an
 * opened wallet.
 */
const answer = (page: Page, method: string, value?: unknown) =>
  page.evaluate((...given) => engine.answer(...given), method, value);
/**
 * Looks through the whole record since the page was loaded, so an earlier call to the same method
 * satisfies it at once.
 */
const waitForCall = (page: Page, method: string) =>
  page.waitForFunction((name) => engine.calls.some(([called]) => called === name), {}, method);

const readPassword = (page: Page) =>
  page.$eval("#unlockPassword", (field) => (field as HTMLInputElement).value);

/**
 * Types after whatever the field already holds and returns without waiting for the outcome, so
 * that a test can act while the attempt is still running. Callers wait for the overlay or the log
 * themselves.
 */
async function submit(page: Page, password = PASSWORD): Promise<void> {
  await page.type("#unlockPassword", password);
  await page.keyboard.press("Enter");
}

/**
 * Leaves "savings" open on the account view with one openWallet call already recorded, which later
 * counts of that method have to include.
 */
async function openFirst(): Promise<Page> {
  const page = await open();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await submit(page);
  await page.waitForSelector("#unlockOverlay.hidden");
  assert.equal(await look(page), "accountView (savings is open)");
  return page;
}

const pickOther = (page: Page) => pickWallet(page, OTHER);

test("cancelling an unlock opens nothing, and closes the wallet if it opens late", async () => {
  const page = await open();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  // Must come before the password is submitted, or the wallet could open before the cancel.
  await hold(page, "openWallet");
  await submit(page);
  // A second Enter while the first attempt is pending; the count of openWallet calls at the end
  // shows that it was ignored.
  await submit(page);
  await page.click("#btnCancelUnlock");
  assert.equal(await look(page), "welcomeView");
  // This first closeWallet comes from the cancel itself, while the opening is still unanswered.
  // The second one, awaited below, follows the late success, since otherwise a wallet would stay
  // open that the page doesn't show.
  assert.equal((await calls(page, "closeWallet")).length, 1);
  await answer(page, "openWallet");
  await page.waitForFunction(
    () => engine.calls.filter(([method]) => method === "closeWallet").length === 2,
  );
  assert.equal(await look(page), "welcomeView");
  assert.equal((await calls(page, "openWallet")).length, 1, "Enter begins one attempt only");
});

test("a wallet file that the user has copied appears when they return to the window", async () => {
  const page = await openBitcoinPage({ config: { bitcoin: { lastWalletPath: "" } } });
  await page.click("#btnWelcomeRestore");
  await page.click("#restoreWalletView summary");
  await page.click("#btnRestoreRevealFolder");
  await waitForCall(page, "revealWalletsFolder");
  await page.click("#btnCancelRestore");
  // The new list has to be in place before the focus event, because that event is what makes the
  // page ask for the wallets again.
  await setAnswers(page, { listWallets: [{ name: "Other", walletFile: OTHER }] });
  await page.evaluate(() => void dispatchEvent(new Event("focus")));
  await pickOther(page);
  await submit(page);
  await page.waitForSelector("#unlockOverlay.hidden");
  assert.equal(await look(page), "accountView (Other is open)");
});

// Two openings are pending at once here: the cancelled one for the first wallet and a new one for
// the other. The late answer to the first must neither end the second nor write its error into the
// log.
test("a cancelled attempt doesn't affect the next one", async () => {
  const page = await open();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await hold(page, "openWallet");
  await submit(page);
  await page.click("#btnCancelUnlock");
  await page.locator(`#welcomeWalletList [title="${OTHER}"]`).click();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await submit(page);
  // Goes to the cancelled attempt. The log still says "Verifying password…" afterwards, so the
  // page has told the two attempts apart.
  await answer(page, "openWallet", { error: "The wallet was closed while it was opening" });
  assert.equal(await look(page), "Other? Verifying password…");
  await answer(page, "openWallet");
  await page.waitForSelector("#unlockOverlay.hidden");
  assert.equal(await look(page), "accountView (Other is open)");
  // The one call belongs to the cancel. The first attempt ended in an error, so there was nothing
  // more to close.
  assert.equal((await calls(page, "closeWallet")).length, 1);
});

test("the open wallet stays the page's own until the other one's password is submitted", async () => {
  const page = await openFirst();
  // Both ways out of the prompt keep the first wallet open, but they lead to different views:
  // cancelling returns to the account, switching goes to the wallet list.
  for (const [button, view] of [
    ["#btnCancelUnlock", "accountView"],
    ["#btnUnlockSwitch", "welcomeView"],
  ] as const) {
    await pickOther(page);
    assert.equal(await look(page), "Other? (savings is open)");
    // Submitting an empty field is refused in the page and doesn't count as a submitted password,
    // so the open wallet isn't closed for it.
    await page.click("#btnUnlock");
    assert.equal(await look(page), "Other? Password required. (savings is open)");
    await page.click(button);
    assert.equal(await look(page), `${view} (savings is open)`);
  }
  await page.click("#welcomeBack");
  assert.equal(await look(page), "accountView (savings is open)");
  assert.deepEqual(await calls(page, "closeWallet", "sessionForget"), []);

  await pickOther(page);
  await page.evaluate((wrong) => void (engine.answers.openWallet = wrong), WRONG);
  await submit(page, "wrong");
  await page.waitForSelector("#unlockLog.error");
  // The text no longer ends in "(savings is open)": the first wallet was closed when a password
  // for the other was submitted, and a wrong password doesn't bring it back.
  assert.equal(await look(page), "Other? Incorrect password. Please try again.");
  assert.equal((await calls(page, "closeWallet")).length, 1, "nobody could lock the first one");
  await page.click("#btnCancelUnlock");
  // With no wallet open, the same cancel button now leads to the welcome view instead of the
  // account.
  assert.equal(await look(page), "welcomeView");
});

test("a lock clears the page and makes the main process forget all passwords", async () => {
  const page = await openFirst();
  await page.evaluate(() => {
    document.querySelector<HTMLDialogElement>("#seedWarningDialog")!.showModal();
    // Clicked from script because the modal dialog makes the rest of the page inert, so a mouse
    // click wouldn't reach the button.
    document.getElementById("navLock")!.click();
  });
  // The prompt names the wallet that was just locked, and the lock button is hidden again.
  assert.equal(await look(page), "savings?");
  assert.equal(await page.$("dialog[open]"), null);
  assert.equal((await calls(page, "sessionForget", "closeWallet")).length, 2);
  await submit(page);
  await page.waitForSelector("#unlockOverlay.hidden");
});

/** The main process's answer for any wallet while it keeps passwords. */
const KEPT = { ok: true, password: PASSWORD, exact: false };
/**
 * Merges by method name: answers for other methods stay, while the one for a named method is
 * replaced as a whole. It applies to later calls, so a test can change the outcome between two
 * steps.
 */
const setAnswers = (page: Page, answers: object) =>
  page.evaluate((given) => void Object.assign(engine.answers, given), answers);

test("a kept password opens the last wallet and any wallet that the user picks", async () => {
  const page = await open(WALLET, { sessionTake: KEPT });
  await page.waitForSelector("#navLock:not([hidden])");
  assert.equal(await look(page), "accountView (savings is open)");
  // Set only after the first wallet has opened, so that just the second opening is held and its
  // progress text can be read.
  await hold(page, "openWallet");
  await pickOther(page);
  await waitForCall(page, "sessionCache");
  assert.equal(await look(page), "Other? Unlocking automatically…");
  // The kept password is used without being put into the field, where it could be revealed or
  // edited.
  assert.equal(await readPassword(page), "");
  await answer(page, "openWallet");
  await page.waitForSelector("#unlockOverlay.hidden");
  // Each wallet that opened had its password cached under its own file, in the order of opening.
  assert.deepEqual(
    await calls(page, "sessionCache"),
    [WALLET, OTHER].map((walletFile) => [
      "sessionCache",
      { chain: "bitcoin", walletFile, password: PASSWORD },
    ]),
  );
});

test("drops a kept password only after the wallet has refused it", async () => {
  const page = await open(WALLET, { sessionTake: KEPT, openWallet: { error: "The disk is full" } });
  await page.waitForSelector("#unlockLog.error");
  assert.equal(await look(page), "savings? The disk is full");
  // A full disk says nothing about the password, so it must stay kept for another try.
  assert.deepEqual(await calls(page, "sessionEvict"), []);
  await setAnswers(page, { openWallet: WRONG, sessionEvict: { ok: true } });
  // The field is empty, so this click tries the kept password again. This time the wallet refuses
  // it with the "bad-password" code, and that leads to sessionEvict.
  await page.click("#btnUnlock");
  await waitForCall(page, "sessionEvict");
  // The old error is gone and no "Incorrect password" appears, since the user hasn't typed one.
  assert.equal(await look(page), "savings?");
  assert.deepEqual(await calls(page, "sessionCache"), []);
});

test("ignores a kept password once the user types, cancels or locks", async () => {
  const page = await open("");
  const pick = async () => {
    await page.click(`#welcomeWalletList [title="${OTHER}"]`);
    await page.waitForSelector("#unlockOverlay:not(.hidden)");
  };
  await page.waitForSelector("#welcomeWalletList [title]");
  // Both steps of an automatic unlock are held, so the test can interrupt it while the password is
  // being fetched or, further down, while the wallet is opening.
  await hold(page, "sessionTake", "openWallet");
  await pick();
  await page.type("#unlockPassword", "mine");
  // Each pick asks for the kept password once, and each request is answered before the next pick.
  // Otherwise an answer would reach an older request than the one being tested.
  await answer(page, "sessionTake", KEPT);
  assert.equal(await look(page), "Other?");
  await page.click("#btnCancelUnlock");
  await pick();
  await page.click("#btnCancelUnlock");
  await answer(page, "sessionTake", KEPT);
  assert.equal(await look(page), "welcomeView");
  // A script click works even though the button is hidden while no wallet is open.
  const lock = () => page.evaluate(() => document.getElementById("navLock")!.click());
  await pick();
  await lock();
  await answer(page, "sessionTake", KEPT);
  assert.equal(await look(page), "Other?");
  // Covers all three interruptions together: typing, cancelling and locking each came before the
  // password did, so no opening was begun.
  assert.deepEqual(await calls(page, "openWallet"), []);

  await page.click("#btnCancelUnlock");
  await pick();
  await answer(page, "sessionTake", KEPT);
  await waitForCall(page, "openWallet");
  // Here the lock comes one step later, with the opening already under way. The late success must
  // neither show the wallet nor cache its password again after the lock.
  await lock();
  await answer(page, "openWallet");
  assert.equal(await look(page), "Other?");
  assert.deepEqual(await calls(page, "sessionCache"), []);
});

test("a group's master password opens its wallets with their own passwords", async () => {
  const group = { ok: true, active: true, file: "/groups/family", name: "Family", members: [] };
  const page = await openBitcoinPage({
    config: { bitcoin: { lastWalletPath: WALLET } },
    answers: {
      groupsStatus: { ok: true, active: false },
      groupsUnlockFor: group,
      sessionTake: { ok: false, reason: "disabled" },
      openWallet: { error: "The disk is full" },
    },
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", "master");
  // Set after the prompt has appeared and before Enter: the request at the start has to find no
  // password, and the one after the group is unlocked has to find the wallet's own.
  await setAnswers(page, { sessionTake: { ...KEPT, exact: true } });
  await page.keyboard.press("Enter");
  await page.waitForSelector("#unlockLog.error");
  // The order matters: the typed password goes to the group first, and the wallet is then opened
  // with the password that the group supplied, not with "master".
  assert.deepEqual(await calls(page, "groupsUnlockFor", "openWallet"), [
    ["groupsUnlockFor", { chain: "bitcoin", walletFile: WALLET, password: "master" }],
    ["openWallet", { walletFile: WALLET, password: PASSWORD }],
  ]);

  // The group is unlocked now, so the master password would only be tried as the wallet's own.
  assert.equal(await readPassword(page), "");
  // From now on the group counts as active and refuses a second unlock. The click below, with an
  // empty field, therefore has to succeed through the kept password alone.
  await setAnswers(page, {
    groupsStatus: group,
    groupsUnlockFor: { ok: false, reason: "active" },
    openWallet: { walletFile: WALLET },
  });
  await page.click("#btnUnlock");
  await page.waitForSelector("#unlockOverlay.hidden");
  assert.equal(await look(page), "accountView (savings is open)");
});

test("a password that also opens a group is tried as the wallet's own if the group's is wrong", async () => {
  const page = await openBitcoinPage({
    config: { bitcoin: { lastWalletPath: WALLET } },
    answers: {
      groupsUnlockFor: {
        ok: true,
        active: true,
        file: "/groups/family",
        name: "Family",
        members: [],
      },
      sessionTake: { ok: false, reason: "disabled" },
      openWallet: WRONG,
    },
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", "the same everywhere");
  await setAnswers(page, { sessionTake: { ...KEPT, exact: true } });
  await page.keyboard.press("Enter");
  await page.waitForFunction(
    () => engine.calls.filter(([method]) => method === "openWallet").length === 2,
  );
  await page.waitForSelector("#unlockLog.error");
  // The group's password is tried first and the typed one second. An error is shown only after
  // both have failed.
  assert.deepEqual(
    await calls(page, "openWallet"),
    [PASSWORD, "the same everywhere"].map((password) => [
      "openWallet",
      { walletFile: WALLET, password },
    ]),
  );
  assert.equal(await look(page), "savings? Incorrect password. Please try again.");
});

test("a master password that doesn't open the wallet leaves no group unlocked that was locked", async () => {
  const group = { ok: true, active: true, file: "/groups/family", name: "Family", members: [] };
  const locked = { ok: true, active: false };
  // Starts once with the group locked and once with it already unlocked. Only in the first case
  // did this attempt unlock it, so only then may the failure lock it again.
  for (const before of [locked, group]) {
    const page = await openBitcoinPage({
      config: { bitcoin: { lastWalletPath: WALLET } },
      answers: {
        groupsStatus: before,
        sessionTake: { ok: false, reason: "disabled" },
        openWallet: WRONG,
      },
    });
    await page.waitForSelector("#unlockOverlay:not(.hidden)");
    await hold(page, "groupsUnlockFor");
    await submit(page, "master");
    await waitForCall(page, "groupsUnlockFor");
    // Changed while the unlock is still pending, so a status read afterwards would say "active" in
    // both rounds. The page has to know the state from before the attempt.
    await setAnswers(page, { groupsStatus: group });
    await answer(page, "groupsUnlockFor", group);
    await page.waitForSelector("#unlockLog.error");
    // The button is enabled again when the attempt is over. Counting groupsLock calls sooner could
    // miss one in the first round or pass too early in the second.
    await page.waitForSelector("#btnUnlock:not([disabled])");
    const isLocked = (await calls(page, "groupsLock")).length > 0;
    assert.equal(isLocked, before === locked);
  }
});

/**
 * Leaves the form complete but not submitted. On the way it confirms once with the second password
 * empty, which must be refused in the page. It works with or without an open wallet.
 */
async function fillCreateForm(page: Page): Promise<void> {
  await openWalletForm(page, "create");
  await page.waitForSelector("#addWalletView:not(.hidden)");
  await page.type("#createPassword", PASSWORD);
  await page.click("#btnCreateConfirm");
  assert.equal(await page.$eval("#createLog", (log) => log.textContent), "Passwords do not match.");
  await page.type("#createPassword2", PASSWORD);
  await page.click('[data-words="24"]');
}

test("creates a new wallet once, opens it, and shows its phrase until it is saved", async () => {
  const page = await open("");
  await page.waitForSelector("#welcomeView:not(.hidden)");
  await fillCreateForm(page);
  await hold(page, "generateWallet");
  await page.click("#btnCreateConfirm");
  // A second confirmation while the first is held; generateWallet appears once in the list of
  // calls at the end.
  await page.evaluate(() => document.getElementById("btnCreateConfirm")!.click());
  // Neither way out of the form may be used while the file is being written.
  assert.equal(
    await page.$$eval(":is(#btnWalletSwitch, #btnCancelAddWallet):disabled", (all) => all.length),
    2,
  );
  await answer(page, "generateWallet");
  await page.waitForSelector("#seedBackupView:not(.hidden)");
  // The list shows the phrase that the engine returned, which has 12 words here, although the form
  // asked for 24.
  assert.equal((await page.$$("#seedBackupWords li")).length, 12);
  // Neither Escape nor the wallet switch may discard the phrase unasked. The switch raises a
  // question, and its button without the danger style keeps the user on the phrase.
  await page.keyboard.press("Escape");
  await page.click("#btnWalletSwitch");
  await page.locator("#leaveSeedDialog .button:not(.danger)").click();
  await page.waitForSelector("#leaveSeedDialog:not([open])");
  assert.ok(await page.$("#btnSeedBackupContinue:disabled"));
  await page.click("#seedBackupAck");
  await page.click("#btnSeedBackupContinue");
  assert.equal(await look(page), "accountView (wallet is open)");
  // The words are removed from the document, not just hidden.
  assert.equal(await page.$("#seedBackupWords"), null);
  // An exact list, so it also proves that each call was made once and that the chosen 24 reached
  // generateWallet. The name "wallet" is the form's own, as the test enters none.
  assert.deepEqual(await calls(page, "generateWallet", "openWallet", "sessionVerify"), [
    ["generateWallet", { name: "wallet", password: PASSWORD, passphrase: "", words: 24 }],
    ["openWallet", { walletFile: "/wallets/wallet.btcw", password: PASSWORD }],
    ["sessionVerify", { password: PASSWORD, walletFile: "/wallets/wallet.btcw" }],
  ]);
  assert.equal(
    await page.$eval("#createPassword", (field) => (field as HTMLInputElement).value),
    "",
  );
});

test("a name that is already taken leaves the open wallet open", async () => {
  const page = await openFirst();
  await fillCreateForm(page);
  const error = "A Bitcoin wallet with that name already exists";
  await page.evaluate((text) => void (engine.answers.generateWallet = { error: text }), error);
  await page.click("#btnCreateConfirm");
  await page.waitForFunction(
    (text) => document.getElementById("createLog")!.textContent === text,
    {},
    error,
  );
  await page.click("#btnCancelAddWallet");
  // The open wallet is given up only once the new file exists, so a refused name costs the user
  // nothing.
  assert.equal(await look(page), "accountView (savings is open)");
});

test("a lock while the new phrase is being fetched keeps it off the screen", async () => {
  const page = await open("");
  await page.waitForSelector("#welcomeView:not(.hidden)");
  await fillCreateForm(page);
  await hold(page, "showSeed");
  await page.click("#btnCreateConfirm");
  await waitForCall(page, "showSeed");
  // As the auto-lock does; the form itself can't lock the page.
  await page.evaluate(() => document.getElementById("navLock")!.click());
  await answer(page, "showSeed");
  // The form is usable again when the whole creation has ended, so the phrase can't still turn up
  // after the check below.
  await page.waitForSelector("#btnCreateConfirm:enabled");
  assert.equal(await page.$("dialog[open], #seedBackupWords"), null);
});

test("a lock while a new wallet's file is being written leaves the page locked", async () => {
  const page = await openFirst();
  await fillCreateForm(page);
  await hold(page, "generateWallet");
  await page.click("#btnCreateConfirm");
  // As the auto-lock does; the form itself can't lock the page.
  await page.evaluate(() => document.getElementById("navLock")!.click());
  await answer(page, "generateWallet");
  await page.waitForSelector("#btnCreateConfirm:enabled");
  // The prompt asks for the wallet that was open before, not for the new one.
  assert.equal(await look(page), "savings?");
  // The one call is from openFirst(); the new wallet was not opened after the lock.
  assert.equal((await calls(page, "openWallet")).length, 1);
});

test("cleans up a typed phrase before restoring it, and clears it when the form closes", async () => {
  const page = await open("");
  await page.waitForSelector("#welcomeView:not(.hidden)");
  await openWalletForm(page, "restore");
  await page.waitForSelector("#restoreWalletView:not(.hidden)");
  const phrase = () => page.$eval("#restoreSeed", (field) => (field as HTMLTextAreaElement).value);
  await page.type("#restoreSeed", "abandon");
  await page.click("#btnCancelRestore");
  assert.equal(await phrase(), "");

  await openWalletForm(page, "restore");
  await page.waitForSelector("#restoreWalletView:not(.hidden)");
  await page.type("#restorePassword", PASSWORD);
  await page.type("#restorePassword2", PASSWORD);
  const cases: [typed: string, problem: string][] = [
    ["", "Enter your recovery phrase."],
    [
      "zoo ".repeat(13),
      "A Bitcoin recovery phrase has 12, 15, 18, 21, or 24 words (got 13). The last word may be a passphrase.",
    ],
  ];
  for (const [typed, problem] of cases) {
    // Emptied first because typing adds to the existing text, which would carry one case's words
    // into the next.
    await page.$eval("#restoreSeed", (field) => void ((field as HTMLTextAreaElement).value = ""));
    await page.type("#restoreSeed", typed);
    await page.click("#btnRestoreConfirm");
    assert.equal(await page.$eval("#restoreLog", (log) => log.textContent), problem);
  }
  await page.$eval("#restoreSeed", (field) => {
    // Eleven numbered lines with capitals, stray blanks and line breaks, then "12. WRONG". Numbers
    // and extra whitespace have to go and the letters become lower case, which gives eleven times
    // "zoo" and then "wrong".
    (field as HTMLTextAreaElement).value = `  ${"1. Zoo \n".repeat(11)} 12. WRONG`;
  });
  await page.click("#btnRestoreConfirm");
  await page.waitForSelector("#accountView:not(.hidden)");
  // Takes the first recorded call, so a request sent for one of the rejected phrases would show up
  // here and fail the comparison.
  const [[, sent]] = (await calls(page, "restoreWallet")) as [[string, { mnemonic: string }]];
  assert.equal(sent.mnemonic, `${"zoo ".repeat(11)}wrong`);
  assert.equal(await phrase(), "");
  assert.equal(await page.$("dialog[open]"), null);
});

test("refuses a password with a blank at its end, and asks about one in a restored passphrase", async () => {
  const page = await open("");
  await page.waitForSelector("#welcomeView:not(.hidden)");
  await openWalletForm(page, "restore");
  await page.waitForSelector("#restoreWalletView:not(.hidden)");
  // Hides the module's submit() within this test. It fills all four fields anew for each try, with
  // a passphrase that ends in a blank, and sets the values directly.
  const submit = async (password: string) => {
    const texts = { Seed: "zoo ".repeat(12), Passphrase: "Rosebud ", Password: password };
    await page.evaluate(
      (fields) => {
        for (const [name, text] of Object.entries(fields)) {
          (document.getElementById(`restore${name}`) as HTMLInputElement).value = text;
        }
      },
      { ...texts, Password2: password },
    );
    await page.click("#btnRestoreConfirm");
  };
  const problem = () => page.$eval("#restoreLog", (log) => log.textContent);
  // A blank at the end of the new password is refused outright, before the question about the
  // passphrase comes up.
  await submit(`${PASSWORD} `);
  assert.match(await problem(), /^The password ends with a space/);

  await submit(PASSWORD);
  await page.waitForSelector("#passphraseBlankDialog[open]");
  // Escape answers neither "keep" nor "remove", so the restore is abandoned instead of picking one
  // for the user.
  await page.keyboard.press("Escape");
  await page.waitForSelector("#btnRestoreConfirm:enabled");
  assert.equal(await problem(), "The wallet wasn't restored.");
  for (const answer of ["keep", "remove"]) {
    await submit(PASSWORD);
    await page.locator(`#passphraseBlankDialog[open] [value="${answer}"]`).click();
    await page.waitForSelector("#accountView:not(.hidden)");
    // A successful restore leaves the form, so it is opened again for the next answer.
    await openWalletForm(page, "restore");
    await page.waitForSelector("#restoreWalletView:not(.hidden)");
  }
  const restored = (await calls(page, "restoreWallet")) as [string, { passphrase: string }][];
  // "keep" sends "Rosebud " and "remove" sends "Rosebud". Two entries also mean that the refused
  // password and the dismissed question sent nothing.
  assert.deepEqual(
    restored.map(([, { passphrase }]) => passphrase),
    ["Rosebud ", "Rosebud"],
  );
});
