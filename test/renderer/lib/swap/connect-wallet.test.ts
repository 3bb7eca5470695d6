/*
 * Checks the dialog that pairs an external wallet. A replaced bridge supplies the link and its
 * picture, and the test plays the wallet's part by sending session updates through `tellPage`. The
 * promise from `connectWallet` ends with null after closing or with the connected session.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as ConnectWallet from "../../../../app/renderer/lib/swap/connect-wallet.js";
import type { WcSessionSummary } from "../../../../app/contract/records/wallet-connect.js";
import { findAccessibilityFaults, loadModule, openPage } from "../../../support/renderer.js";

declare global {
  var connectWallet: typeof ConnectWallet;
  var connected: Promise<WcSessionSummary | null>;
  var tellPage: (session: Partial<WcSessionSummary>) => void;
}

test("shows the link until the wallet connects or the user cancels", async () => {
  const page = await openPage("zano/index.html");
  await loadModule(page, "lib/swap/connect-wallet.tsx", "connectWallet");
  await page.evaluate(() => {
    const session = { connected: false, configured: true, account: "" };
    const picture = { ok: true, dataUrl: "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=" };
    const bridge = {
      wcStatus: async () => ({ ok: true, data: session }),
      wcConnect: async () => ({ ok: true, data: { uri: "wc:link", alreadyConnected: false } }),
      walletQr: async () => picture,
      onWcSession: (listener: typeof tellPage) => {
        // Hands the dialog's own listener to the test, so `tellPage` works only after the dialog
        // has subscribed.
        globalThis.tellPage = listener;
        return () => {};
      },
    };
    Object.defineProperty(globalThis, "zano", { value: bridge, configurable: true });
  });
  const open = async () => {
    // `void` keeps `evaluate` from waiting for the promise, which settles only when the dialog is
    // finished.
    await page.evaluate(() => void (globalThis.connected = connectWallet.connectWallet()));
    await page.waitForSelector("#wcConnectDialog[open] .pairingLink");
  };
  const readStatus = () => page.$eval("#wcConnectDialog [role=status]", (row) => row.textContent);

  await open();
  assert.equal(await readStatus(), "Waiting for you to approve the connection…");
  assert.deepEqual(await findAccessibilityFaults(page), []);
  // Saves a picture of the dialog only if the variable SHOT holds a path.
  if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT });
  // A refusal leaves the dialog open with the reason but removes the link and its picture. The
  // result arrives only when the user closes it.
  await page.evaluate(() => tellPage({ connected: false, error: "User rejected." }));
  assert.equal(await readStatus(), "User rejected.");
  assert.equal(await page.$("#wcConnectDialog :is(img, .pairingLink)"), null);
  await page.click("#wcConnectDialog [aria-label=Close]");
  assert.equal(await page.evaluate(() => connected), null);

  await open();
  // A successful connection closes the dialog by itself and passes on the session, here with the
  // account "0x1".
  await page.evaluate(() => tellPage({ connected: true, account: "0x1" }));
  assert.equal((await page.evaluate(() => connected))?.account, "0x1");
  assert.equal(await page.$("#wcConnectDialog[open]"), null);
});
