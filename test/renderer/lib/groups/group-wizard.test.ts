// Creating the wallets of a new group, with a stand-in for the main process that fails or delays its answers.
import assert from "node:assert/strict";
import { before, test } from "node:test";
import type { Page } from "puppeteer-core";
import type { Chain } from "../../../../app/contract/networks.js";
import type * as module from "../../../../app/renderer/lib/groups/group-wizard.js";
import { loadModule, openPage } from "../../../support/renderer.js";

/**
 * This is passed into the page, so it can hold only plain data and no functions.
 */
interface Run {
  groupName?: string;
  chains: Chain[];
  /** The network of the open page. */
  page?: Chain;
  /** Successive answers by method, followed by the normal one. A string is an error. */
  answers?: Record<string, unknown[]>;
  /** The first call of this method waits for `release`. */
  held?: string;
}

/**
 * The module exists only inside the page, under this global name, so it can be used only in
 * functions that run there.
 */
declare const wizard: typeof module;
declare global {
  var wizardRun: {
    calls: string[];
    cleanup: () => Promise<void>;
    /** Lets the held call continue; undefined until there is one. */
    release?: () => void;
  };
}

/**
 * The wizard tries another name after this message but not after "Disk full", so the text matters.
 */
const TAKEN = "A Bitcoin wallet with that name already exists";
const CHAINS: Chain[] = ["zano", "monero", "bitcoin", "ethereum"];

/**
 * All tests share this page. `start` replaces its body and the record of calls, but a change to
 * the browser itself lasts until a test undoes it.
 */
let page: Page;

before(async () => {
  page = await openPage("start/get-started.html");
  await loadModule(page, "lib/groups/group-wizard.tsx", "wizard");
});

/**
 * The function below runs inside the page and can't see the constants of the test, so everything
 * it needs comes through `given`. It returns when the wizard has started, not when it has
 * finished.
 */
async function start(given: Run): Promise<void> {
  await page.evaluate(({ groupName = "Family", chains, answers = {}, ...run }) => {
    document.documentElement.dataset.chain = run.page ?? "bitcoin";
    document.body.innerHTML = "<button id=btnWalletSwitch></button><div id=wizard></div>";
    let { held } = run;
    // This has to exist before the wizard starts, because its first calls are recorded here. The
    // real `cleanup` replaces the empty one at the end.
    globalThis.wizardRun = { calls: [], cleanup: async () => {} };
    const note = (call: string) => void wizardRun.calls.push(call);
    // The path has no file ending, so these wallets are added to the group as "/wallets/Family",
    // while the Zano wallet keeps its ".zan".
    const make = ({ name, filename = name }: { name?: string; filename?: string }) => ({
      walletFile: `/wallets/${filename}`,
    });
    // The normal replies. A method that isn't listed here answers undefined. `showSeed` carries
    // the fields of two networks: Monero's words come from `seed` and Bitcoin's from `mnemonic`.
    const known: Record<string, (value: never) => unknown> = {
      getPaths: () => ({ walletsDir: "/wallets" }),
      suggestNewWalletPath: (path) => path,
      start: () => ({ ok: true, reusedExisting: false }),
      generateWallet: make,
      createWallet: make,
      listWallets: () => [],
      openWallet: make,
      showSeed: () => ({ seed: "one two three", restoreHeight: "3456789", mnemonic: "four five" }),
      groupsAddMember: () => ({ ok: true }),
    };
    // The proxy answers to any method name, so calls that no test planned for are recorded too.
    const createBridge = (bridge: string) =>
      new Proxy(
        {},
        {
          get: (_, method: string) => async (value: never) => {
            // `Object` makes this work for a call without an argument or with a plain string; such
            // a call is recorded by its name alone.
            const { walletFile, name, filename } = Object(value) as Record<string, string>;
            // The call is recorded before it can wait or fail, so failed attempts count as well.
            note([`${bridge}.${method}`, walletFile ?? name ?? filename].join(" ").trim());
            // The planned reply is taken before the wait, so calls made in the meantime can't use
            // it up.
            const given = answers[method]?.shift();
            if (method === held) {
              // Cleared first, so that only one call waits and later ones of the same method go
              // through.
              held = undefined;
              await new Promise<void>((done) => (wizardRun.release = done));
            }
            if (typeof given === "string") throw new Error(given);
            return given ?? known[method]?.(value);
          },
        },
      );
    // Ethereum's bridge is called `eth`, unlike its name in the list of networks.
    for (const bridge of ["zano", "monero", "bitcoin", "eth"])
      Object.assign(globalThis, { [bridge]: createBridge(bridge) });
    const { cleanup } = wizard.runGroupWizard({
      container: document.getElementById("wizard")!,
      groupName,
      masterPassword: "secret",
      chains,
      onFinished: ({ failed }) => note(`finished ${failed}`),
      openEntryWallet: () => note("open"),
      showManage: () => note("manage"),
    });
    wizardRun.cleanup = cleanup;
  }, given);
}

/**
 * `openWallet` counts too, since a retry may open a wallet instead of creating it. Members of
 * every network are added through the Zano bridge.
 */
const MAKING = /^\w+\.(walletGenerate|generateWallet|createWallet|openWallet|groupsAddMember)/;
const calls = () => page.evaluate(() => wizardRun.calls);
const clear = () => page.evaluate(() => void (wizardRun.calls = []));
const called = (call: string) =>
  page.waitForFunction((name) => wizardRun.calls.includes(name), {}, call);
/** Each wallet's network, with its error or progress. */
const rows = () =>
  page.$$eval("li", (all) =>
    all.map((row) => {
      // A missing part reads as an empty text, so a row without an error falls back to its status:
      // "Bitcoindone" or "BitcoinDisk full".
      const read = (part: string) => row.querySelector(part)?.textContent ?? "";
      return read(".rowTitle") + (read(".rowExplanation") || row.dataset.status!);
    }),
  );
const press = (label: string) => page.locator(`::-p-text(${label})`).click();
/**
 * The buttons appear when the run has ended, whether or not it succeeded.
 */
const summary = () => page.waitForSelector(".dialogButtons");

/** The calls since the last `clear` that create wallets or add them to the group. */
async function made(): Promise<string[]> {
  return (await calls()).filter((call) => MAKING.test(call));
}

// After a taken name the wizard counts from 2 up to 9, which makes nine attempts, and then shows
// the error. A name of 159 characters is cut to its first 79, without the dot after them.
// Characters that don't suit a file name become single spaces, so " a/b\t: c. " gives "a b c", and
// if nothing is left the name is "Group Wallet".
test("takes the first free name, and retries only if a name is taken", async () => {
  const long = "x".repeat(79);
  const cases: [run: Omit<Run, "chains">, names: string[], row: string][] = [
    [{ answers: { generateWallet: [TAKEN] } }, ["Family", "Family 2"], "Bitcoindone"],
    [{ answers: { generateWallet: ["Disk full"] } }, ["Family"], "BitcoinDisk full"],
    [
      { answers: { generateWallet: Array<string>(9).fill(TAKEN) } },
      ["Family", ...[2, 3, 4, 5, 6, 7, 8, 9].map((number) => `Family ${number}`)],
      `Bitcoin${TAKEN}`,
    ],
    [{ groupName: `${long}.${long}` }, [long], "Bitcoindone"],
    [{ groupName: " a/b\t: c. " }, ["a b c"], "Bitcoindone"],
    [{ groupName: '<>:"?' }, ["Group Wallet"], "Bitcoindone"],
  ];
  for (const [run, names, row] of cases) {
    await start({ ...run, chains: ["bitcoin"] });
    await summary();
    // Adding the wallet to the group goes through the Zano bridge, so this leaves only the
    // attempts to create it.
    const asked = (await made()).filter((call) => call.startsWith("bitcoin."));
    assert.deepEqual(
      asked,
      names.map((name) => `bitcoin.generateWallet ${name}`),
    );
    assert.deepEqual(await rows(), [row]);
  }
});

test("leaves accents out of the name of a group's Monero wallet on Windows only", async (t) => {
  const setSystem = (userAgent: string) =>
    page.evaluate((value) => {
      // Without `configurable` the property could not be set a second time, nor restored after the
      // test.
      Object.defineProperty(navigator, "userAgent", { value, configurable: true });
    }, userAgent);
  // The page is shared, so the browser's own value is read first and put back even if the test
  // fails.
  const own = await page.evaluate(() => navigator.userAgent);
  t.after(() => setSystem(own));
  // "ü" becomes "u", while the Cyrillic name has no letters left and gets the default name. The
  // Zano and Bitcoin wallets keep the full name each time.
  const cases = [
    [own, "Familie Müller", "Familie Müller"],
    ["Windows NT 10.0", "Familie Müller", "Familie Muller"],
    ["Windows NT 10.0", "Семья", "Group Wallet"],
  ] as const;
  for (const [userAgent, groupName, name] of cases) {
    await setSystem(userAgent);
    await start({ groupName, chains: ["zano", "monero", "bitcoin"] });
    await summary();
    const asked = (await made()).filter((call) => !call.includes("groupsAddMember"));
    assert.deepEqual(asked, [
      `zano.walletGenerate /wallets/${groupName}.zan`,
      `monero.createWallet ${name}`,
      `bitcoin.generateWallet ${groupName}`,
    ]);
  }
});

// Each of the first three networks fails at a different point. Zano and Monero never get as far as
// joining the group, so the single refusal of `groupsAddMember` falls to Bitcoin. The rows keep
// their fixed order although the networks are given in reverse.
test("a retry continues where each network failed, and creates no wallet twice", async () => {
  await start({
    chains: [...CHAINS].reverse(),
    answers: {
      walletGenerate: ["No program"],
      createWallet: ["The program has ended"],
      groupsAddMember: [{ ok: false, reason: "verify-failed", message: "Not now" }],
    },
  });
  await summary();
  assert.deepEqual(await rows(), [
    "ZanoNo program",
    "MoneroThe program has ended",
    "BitcoinNot now",
    "Ethereumdone",
  ]);
  await clear();
  await press("Retry Failed");
  await page.waitForFunction(() => document.querySelector("h2")!.textContent === "Group ready");
  // Bitcoin's wallet already exists, so it is only added to the group: the last two lines are
  // Monero's and Bitcoin's. Ethereum was done and isn't touched.
  assert.deepEqual(await made(), [
    "zano.walletGenerate /wallets/Family.zan",
    "zano.groupsAddMember /wallets/Family.zan",
    // The program may have created the wallet before it ended.
    "monero.openWallet Family",
    "zano.groupsAddMember /wallets/Family",
    "zano.groupsAddMember /wallets/Family",
  ]);
  await clear();
  await press("Review Group");
  await press("Leave");
  await called("manage");
  // The order matters: the Monero program is stopped and the result reported before the next
  // screen opens.
  assert.deepEqual(await calls(), ["monero.stop", "zano.groupsStatus", "finished 0", "manage"]);
});

test("closing the dialog ends the run at once, whatever it was waiting for", async () => {
  const cases: [held: string, page: Chain, ended: string[]][] = [
    ["suggestNewWalletPath", "zano", ["monero.stop"]],
    ["walletGenerate", "zano", ["monero.stop"]],
    ["start", "zano", ["monero.stop"]],
    ["createWallet", "zano", ["monero.stop"]],
    // The Monero page may open a wallet in the program as soon as the dialog is gone, so the program
    // keeps running.
    ["createWallet", "monero", ["monero.closeWallet"]],
    ["walletGenerate", "monero", []],
    ["groupsAddMember", "monero", []],
  ];
  // Each case names the call that is pending at the close, the page's network, and the calls that
  // closing has to make.
  for (const [held, chain, ended] of cases) {
    await start({ chains: CHAINS, page: chain, held });
    // `release` is set only once the held call has been reached. The Monero program must have been
    // started as well, or there would be nothing to stop.
    await page.waitForFunction(() => wizardRun.release);
    await called("monero.start");
    const after = await page.evaluate(async () => {
      const readScreen = () => document.getElementById("wizard")!.innerHTML;
      const screen = readScreen();
      wizardRun.calls = [];
      // Not awaited, because the copy in the next line has to show what was called immediately. A
      // wizard that stopped the program only after the held call would fail here.
      void wizardRun.cleanup();
      const atOnce = [...wizardRun.calls];
      wizardRun.release!();
      // Anything that followed would only wait for promises.
      await new Promise((resolve) => setTimeout(resolve));
      // These calls can't affect the group that is unlocked by then.
      const harmless = /groups(UpdateMember|Status)/;
      const calls = wizardRun.calls.filter((call) => !harmless.test(call));
      return { atOnce, calls, isSameScreen: readScreen() === screen };
    });
    // The same list is expected twice: the calls are made at once, and the released call leads to
    // no others. The screen must not be drawn again either.
    assert.deepEqual(after, { atOnce: ended, calls: ended, isSameScreen: true }, held);
  }
});

test("every phrase can be saved, and the wizard asks before it ends with an unsaved one", async () => {
  const showPhrase = (name: string) => page.click(`[aria-label="Show recovery phrase: ${name}"]`);
  const words = () => page.$$eval("#seedBackupWords li", (all) => all.map((row) => row.innerText));
  async function savePhrase(): Promise<void> {
    // The button continues only after the box confirms that the phrase was written down.
    await page.click("#seedBackupAck");
    await page.click("#btnSeedBackupContinue");
  }
  // Only the first request for a phrase fails, so the second click on Monero gets the normal
  // reply.
  await start({ chains: ["monero", "bitcoin"], answers: { showSeed: ["Not now"] } });
  await summary();
  await clear();
  await showPhrase("Monero");
  await page.waitForSelector(".rowExplanation");
  assert.deepEqual(await rows(), [
    "MoneroThe recovery phrase could not be shown. Not now",
    "Bitcoindone",
  ]);
  // The program is free to open another wallet afterwards.
  assert.equal((await calls()).at(-1), "monero.closeWallet");
  await showPhrase("Monero");
  await page.waitForSelector("#seedBackupWords");
  assert.deepEqual(await words(), ["1 one", "2 two", "3 three"]);
  assert.match(
    await page.$eval(".notice", (all) => all.textContent),
    /restore height, too: 3456789\./,
  );
  await savePhrase();

  await press("Open a Group Wallet");
  await page.waitForSelector("#leaveSeedDialog[open]");
  // Monero's phrase has been saved by now, so the question names Bitcoin alone.
  assert.match(await page.$eval("#leaveSeedDialog", (all) => all.textContent), /yet: Bitcoin\./);
  await press("Stay here");
  await showPhrase("Bitcoin");
  await page.waitForSelector("#seedBackupWords");
  // Going back without saving must leave the phrase available, and showing it again gives the same
  // words.
  await press("Back");
  await showPhrase("Bitcoin");
  await page.waitForSelector("#seedBackupWords");
  assert.deepEqual(await words(), ["1 four", "2 five"]);
  await savePhrase();
  // Nothing is unsaved any more, so the wallet opens without the question.
  await press("Open a Group Wallet");
  await called("open");
});

test("a dialog that closes while a phrase is being fetched shows none, and closes its wallet", async () => {
  // No phrase is fetched while wallets are created, so the run reaches its end and the held call
  // is the one that the click causes.
  await start({ chains: ["monero"], page: "monero", held: "showSeed" });
  await summary();
  await page.click(".groupWallets button");
  await page.waitForFunction(() => wizardRun.release);
  const after = await page.evaluate(async () => {
    wizardRun.calls = [];
    // The dialog closes first and the phrase arrives afterwards, so the wizard has to notice on
    // its own that it is no longer wanted.
    void wizardRun.cleanup();
    wizardRun.release!();
    await new Promise((resolve) => setTimeout(resolve));
    return wizardRun.calls.filter((call) => call.startsWith("monero."));
  });
  // On the Monero page the program keeps running, so the wallet is closed, exactly once, and the
  // program isn't stopped.
  assert.deepEqual(after, ["monero.closeWallet"]);
  assert.equal(await page.$("#seedBackupWords"), null);
});
