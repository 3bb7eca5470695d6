/*
 * Opens the real page in a browser, unlocks it and leaves it waiting for the system's file dialog,
 * which makes it busy. One test then lists the controls that are still usable, before and after
 * the dialog is closed. The other moves the clock forward and expects the page to lock itself
 * although the dialog is open.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { openPage } from "../../support/renderer.js";
import { NO_WALLETS, showLauncher } from "../../support/wallet-chooser.js";

declare global {
  /** Closes the system's file dialog with an answer. */
  var choose: (answer: { filePaths: string[] }) => void;
}

const CONFIG = {
  lastWalletPath: "/w/a.zan",
  daemonAddress: "own:1",
  theme: "dark",
  monero: {},
  bitcoin: {},
  ethereum: {},
  autoLockMinutes: 5,
};

/** An unlocked page with the system's file dialog open. The auto-lock checks the clock constantly. */
async function openFileDialog() {
  const page = await openPage("zano/index.html", {
    answers: {
      configGet: CONFIG,
      configSet: CONFIG,
      walletFileExists: true,
      getPaths: { walletsDir: "/w" },
      listAllWallets: { ...NO_WALLETS, zano: [{ name: "b", walletFile: "/w/b.zan" }] },
      simplewalletResolveExe: { resolved: "/bin/simplewallet", candidates: [] },
      simplewalletState: { status: "running" },
      simplewalletStop: { ok: true },
      sessionVerify: { ok: true },
      sessionClearAuthorization: { ok: true },
      daemonGetinfo: { ok: true },
    },
  });
  // The script runs before the page's own code, but only from the next load on, so the page has to
  // be reloaded for the replacements to take effect.
  const { identifier } = await page.evaluateOnNewDocument(() => {
    const { setInterval } = globalThis;
    // Only the interval of 15 seconds is shortened, to 50 ms. Other intervals keep their time.
    const hurry = (action: () => void, ms: number) => setInterval(action, ms === 15_000 ? 50 : ms);
    const bridge = zano;
    // The promise stays pending until a test calls `choose`, which keeps the dialog open for as
    // long as needed.
    const chosen = new Promise((resolve) => (globalThis.choose = resolve));
    Object.assign(globalThis, {
      setInterval: hurry,
      zano: new Proxy(bridge, {
        // Everything except the file dialog goes through to the original bridge.
        get: (target, method: keyof typeof zano) =>
          method === "openFileDialog" ? () => chosen : target[method],
      }),
    });
  });
  await page.reload();
  await page.removeScriptToEvaluateOnNewDocument(identifier);
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", "secret\n");
  await page.waitForSelector("#unlockOverlay.hidden");
  await showLauncher(page);
  await page.click('[aria-label="Zano wallet options"]');
  await page.locator(".topbarMenu.open ::-p-text(Open Wallet File)").click();
  await page.waitForSelector("body.busy");
  return page;
}

test("a busy page allows no payment and no change of wallet", async () => {
  const page = await openFileDialog();
  // Returns the id, or else the text, of each matching control that isn't disabled. A selector
  // that matches nothing adds nothing, so an empty list alone proves little.
  const usable = () =>
    page.evaluate(() =>
      [
        "#btnWalletSwitch, #welcomeBack, #welcomeWalletList button, #navLock, #sidebarSwitchNode",
        "#btnOpenSend, #btnWalletSend, #btnSend, #btnSendMax, #btnConfirmSend",
        "#btnRefreshHistory, .pager button",
      ].flatMap((selector) =>
        [...document.querySelectorAll(selector)]
          .filter((control) => !control.matches(":disabled"))
          .map(({ id, textContent }) => id || textContent.trim()),
      ),
    );
  assert.deepEqual(await usable(), []);
  // An answer without files means that the user cancelled, so no other wallet is opened.
  await page.evaluate(() => choose({ filePaths: [] }));
  await page.waitForSelector("body:not(.busy)");
  const free = await usable();
  // The same selectors find controls now, including the button of wallet "b", so the empty list
  // above wasn't due to selectors without a match.
  assert.ok(free.includes("btnWalletSwitch") && free.includes("b"), free.join());
});

test("an open file dialog doesn't keep the wallet unlocked", async () => {
  const page = await openFileDialog();
  await page.evaluate(() => {
    // The original function is kept because the replacement calls it. The jump of 5 minutes equals
    // autoLockMinutes in the configuration, and nobody answers the dialog in the meantime.
    const { now } = Date;
    Date.now = () => now() + 5 * 60_000;
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
});
