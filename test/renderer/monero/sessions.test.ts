// Opening and locking a Monero wallet, where the wallet program and its node can keep the user waiting.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import {
  type MoneroPageSetting,
  NODE,
  openMoneroPage,
  openUnlockedPage,
  PASSWORD,
  SEED,
  WALLET,
} from "../../support/monero-page.js";
import { findAccessibilityFaults } from "../../support/renderer.js";
import { openWalletForm, pickWallet } from "../../support/wallet-chooser.js";
import { waitForText } from "../../support/zano-application.js";

/**
 * A second wallet file beside WALLET, so that an unlock can aim at a wallet other than the one
 * already open.
 */
const OTHER = "/wallets/other";
/**
 * The calls that change which wallet the wallet program has open. Tests filter the call log by
 * these names and compare what is left, in order.
 */
const LOADING = ["openWallet", "createWallet", "restoreWallet", "closeWallet"];

const listWallets = [WALLET, OTHER].map((walletFile) => ({
  name: walletFile.slice("/wallets/".length),
  walletFile,
}));

/**
 * The inner spread comes last, so a test can replace listWallets or add other answers. The outer
 * answers key has to follow the spread of the setting, or the setting's own answers would drop the
 * wallet list.
 */
const openFirst = (setting: MoneroPageSetting = {}) =>
  openUnlockedPage({ ...setting, answers: { listWallets, ...setting.answers } });
const text = (page: Page, id: string) =>
  page.evaluate((given) => document.getElementById(given)!.textContent, id);
const click = (page: Page, id: string) =>
  page.evaluate((given) => document.getElementById(given)!.click(), id);
/**
 * Keeps the order of the calls and their repeats, so that callers can check which call came last
 * as well as which were made.
 */
const calls = (page: Page, names: string[]) =>
  page.evaluate(
    (given) => engine.calls.map(([method]) => method).filter((method) => given.includes(method)),
    names,
  );
/**
 * Gives the parameters of the latest call by that name, or undefined if there was none, so a
 * missing call fails the comparison instead of throwing in the page.
 */
const callOf = (page: Page, name: string) =>
  page.evaluate((given) => engine.calls.findLast(([method]) => method === given)?.[1], name);

/**
 * Returns right after the click, without waiting for the unlock to end, so that a test can look at
 * the steps in between.
 */
async function pickOther(page: Page): Promise<void> {
  await pickWallet(page, OTHER);
  await page.type("#unlockPassword", PASSWORD);
  await click(page, "btnUnlock");
}

/**
 * Both forms name their fields alike behind the prefix, as in createName and restoreName. The form
 * is submitted at the end without waiting for its outcome, so whatever else a test wants in it
 * must be set beforehand.
 */
async function fillForm(
  page: Page,
  form: "create" | "restore",
  name: string,
  seed = SEED,
): Promise<void> {
  await openWalletForm(page, form);
  await page.waitForSelector(`#${form}Name`, { visible: true });
  for (const [field, value] of [
    ["Name", name],
    ["Password", PASSWORD],
    ["Password2", PASSWORD],
  ] as const) {
    await page.type(`#${form}${field}`, value);
  }
  if (form === "restore") await page.type("#restoreSeed", seed);
  await click(page, form === "create" ? "btnCreateConfirm" : "btnRestoreConfirm");
}

/**
 * Each way into a wallet, with the calls at which it is interrupted: 3 for unlock, 5 for create
 * and 4 for restore, so 12 rounds, each on a fresh page.
 */
const WAYS: [name: string, enter: (page: Page) => Promise<void>, waits: string[]][] = [
  ["unlock", pickOther, ["getinfo", "start", "openWallet"]],
  [
    "create",
    (page) => fillForm(page, "create", "new"),
    ["listWallets", "start", "createWallet", "sessionVerify", "showKeys"],
  ],
  [
    "restore",
    (page) => fillForm(page, "restore", "old"),
    ["listWallets", "start", "restoreWallet", "get_accounts"],
  ],
];

test("a lock at any point of an unlock keeps the page locked and leaves no secret on it", async () => {
  for (const [name, enter, waits] of WAYS) {
    for (const wait of waits) {
      const where = `${name}, ${wait}`;
      const page = await openFirst();
      await page.evaluate((method) => {
        // By then, the last check of the node no longer counts.
        const later = Date.now() + 60_000;
        // The new clock stands still at one minute ahead.
        Date.now = () => later;
        // Opening the first wallet has already logged calls. Without this, the wait below could be
        // met by an old call, and the checks would count it too.
        engine.calls.length = 0;
        // A held method gets no reply until engine.answer releases it, which keeps the page
        // waiting at exactly this call.
        engine.held.push(method);
      }, wait);
      await enter(page);
      // The lock must come while the call is pending. Clicking any earlier would test a lock at
      // some other point.
      await page.waitForFunction(
        (method) => engine.calls.some(([called]) => called === method),
        {},
        wait,
      );
      // The lock comes first and the held reply after it, so the page has to cope with an answer
      // to a session that is already over. Emptying the held list lets later calls, such as the
      // closing of the wallet, go through.
      await page.evaluate((method) => {
        document.getElementById("navLock")!.click();
        engine.held = [];
        engine.answer(method);
      }, wait);
      // Success here means that nothing more happens, so there is no event to wait for. The pause
      // gives late steps the time to show themselves.
      await new Promise((resolve) => setTimeout(resolve, 50));
      const left = await page.evaluate(
        (secrets) => {
          const fields = [...document.querySelectorAll<HTMLInputElement>("input, textarea")];
          // Text content leaves out what was typed into fields, so their values are added. It does
          // include hidden elements, so a secret that is merely hidden counts as left behind.
          const shown = [document.body.textContent, ...fields.map(({ value }) => value)].join("\n");
          return {
            isLocked: document.querySelector("#unlockOverlay:not(.hidden)") !== null,
            dialogs: document.querySelectorAll("dialog[open]").length,
            secrets: secrets.filter((secret) => shown.includes(secret)),
          };
        },
        [PASSWORD, ...SEED.split(" ")],
      );
      assert.deepEqual(left, { isLocked: true, dialogs: 0, secrets: [] }, where);
      const loading = await calls(page, LOADING);
      // Whatever the held call opened must be closed again, so the last of these calls has to be
      // the closing one.
      assert.equal(loading.at(-1), "closeWallet", where);
      // While the program is still starting, no wallet may be opened at all. The set folds
      // repeated closings into one, so two of them pass as well.
      if (wait === "start") assert.deepEqual([...new Set(loading)], ["closeWallet"], where);
    }
  }
});

test("names an unresponsive node before using the password, and goes on with it at the next Ok", async () => {
  const page = await openFirst();
  await page.evaluate(() => {
    const later = Date.now() + 60_000;
    Date.now = () => later;
    engine.answers.getinfo = { ok: false };
  });
  await pickOther(page);
  await page.waitForSelector("#unlockLog.error");
  assert.equal(
    await text(page, "unlockLog"),
    `${NODE} didn't respond. It may be full. Check your internet connection, pick another node below, or click Ok to try it anyway. On hotel or train Wi-Fi, log in with your browser first.`,
  );
  assert.deepEqual(await calls(page, ["closeWallet"]), [], "the first wallet is still open");
  // The node list in the prompt tests the other nodes too.
  const countProbes = () =>
    page.evaluate(
      (node) =>
        engine.calls.filter(
          ([, asked]) => (asked as { daemonAddress?: string })?.daemonAddress === node,
        ).length,
      NODE,
    );
  // Counted after the failed try, so that the second Ok can be shown to go ahead without asking
  // the node again.
  const probes = await countProbes();
  await click(page, "btnUnlock");
  await page.waitForSelector("#unlockOverlay.hidden");
  assert.equal(await countProbes(), probes);
  assert.deepEqual(await callOf(page, "openWallet"), { walletFile: OTHER, password: PASSWORD });
});

test("tells what an unlock waits for while the last session's wallet program still runs", async () => {
  const page = await openFirst();
  await page.evaluate(() => {
    // Holding the start keeps the unlock in this phase while the reports below change the text.
    engine.held.push("start");
    engine.push({ awaitsLeftRun: true });
  });
  await pickOther(page);
  const showsText = (wanted: string) =>
    page.waitForFunction(
      (given) => document.getElementById("unlockLog")!.textContent === given,
      {},
      wanted,
    );
  await showsText("Waiting for the wallet program from last time to close…");
  await page.evaluate(() => engine.push({ awaitsLeftRun: false }));
  await showsText("Verifying password…");
  await page.evaluate(() => engine.answer("start"));
  await page.waitForSelector("#unlockOverlay.hidden");
});

test("a taken name or an invalid seed leaves the open wallet open", async () => {
  const page = await openFirst();
  // The list already has /wallets/other, so this name is taken.
  await fillForm(page, "create", "other");
  await page.waitForSelector("#createLog.error");
  assert.equal(await text(page, "createLog"), "A Monero wallet with that name already exists");
  // The extra word makes 26, one too many for a seed.
  await fillForm(page, "restore", "old", `more ${SEED}`);
  await page.waitForSelector("#restoreLog.error");
  await page.$eval("#restoreSeed", (field) => {
    const seed = field as HTMLTextAreaElement;
    // Index 6 is the sixth word of the seed, because "more" stands at index 0. Dropping both
    // leaves 24 words, one short.
    seed.value = seed.value.split(" ").toSpliced(6, 1).slice(1).join(" ");
  });
  await click(page, "btnRestoreConfirm");
  await page.waitForSelector("#missingWordDialog[open]");
  await page.keyboard.press("Enter");
  await waitForText(page, "#restoreLog", "one of the 25 seems to be missing");
  // The one call left is the first wallet's own opening: neither failed form closed it or loaded
  // another.
  assert.deepEqual(await calls(page, LOADING), ["openWallet"]);
  await click(page, "btnCancelRestore");
  assert.notEqual(await page.$("#accountView:not(.hidden)"), null);
});

test("a new wallet shows its seed at once, and removes it once it is saved", async () => {
  const page = await openMoneroPage({ answers: { listWallets } });
  await fillForm(page, "create", "new");
  await page.waitForSelector("#seedBackupView:not(.hidden)");
  assert.deepEqual(await callOf(page, "createWallet"), { filename: "new", password: PASSWORD });
  const words = await page.$$eval("#seedBackupWords li", (all) =>
    all.map(({ lastChild }) => lastChild!.textContent),
  );
  assert.deepEqual(words, SEED.split(" "));
  // The s flag lets the pattern run across line breaks between the two phrases.
  assert.match(
    await text(page, "seedBackup"),
    /these 25 words down.*restore height, too: 3210000\./s,
  );
  await click(page, "seedBackupAck");
  await click(page, "btnSeedBackupContinue");
  await page.waitForSelector("#accountView:not(.hidden)");
  // The text must be gone from the document, since hiding the view would still leave the words
  // readable here.
  assert.equal(await text(page, "seedBackup"), "");
});

test("restores a wallet from its restore height", async () => {
  const page = await openMoneroPage({ answers: { listWallets } });
  // Set before fillForm, which submits the form as its last step. Direct assignment also works
  // while the field is out of sight and replaces any value it has.
  await page.$eval("#restoreHeight", (field) => {
    (field as HTMLInputElement).value = "3200000";
  });
  await fillForm(page, "restore", "old");
  await page.waitForSelector("#accountView:not(.hidden)");
  assert.deepEqual(await callOf(page, "restoreWallet"), {
    filename: "old",
    password: PASSWORD,
    seed: SEED,
    restoreHeight: 3_200_000,
  });
});

test("every view is accessible", async () => {
  const page = await openFirst();
  for (const view of await page.$$eval(".view", (all) => all.map(({ id }) => id))) {
    // Shows one view at a time, so each is checked by itself and its id names it in a failure.
    await page.evaluate((shown) => {
      for (const element of document.querySelectorAll(".view")) {
        element.classList.toggle("hidden", element.id !== shown);
      }
    }, view);
    assert.deepEqual(await findAccessibilityFaults(page), [], view);
  }
});
