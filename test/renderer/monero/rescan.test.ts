/*
 * Drives the rescan dialog of an unlocked wallet through a whole story in one page: the suggested
 * start height, an invalid entry, a refusal by the wallet and a successful start. The stubbed
 * engine supplies the payments and the replies, and its record of calls shows what was asked of
 * the wallet. The steps build on each other, since the dialog and the height entered stay as the
 * previous step left them.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { openUnlockedPage, PASSWORD } from "../../support/monero-page.js";

/** A payment in this block. */
const received = (height: number, timestamp: number) => ({
  txid: String(height),
  amount: 1,
  timestamp,
  height,
  confirmations: 100,
  subaddr_index: { major: 0 },
});

test("explains a refused rescan, and follows one that has started", async () => {
  const page = await openUnlockedPage({
    answers: {
      verifyPassword: { ok: true },
      rescan: { ok: false, error: "The node is away." },
      get_transfers: {
        in: [
          // The miner's clock was fast.
          received(3_000_000, 1_697_630_100),
          received(3_000_001, 1_697_630_000),
          received(3_100_000, 1_709_630_000),
        ],
      },
    },
  });
  // Submits the height and then the password. It returns when the password prompt has closed,
  // which happens whether the rescan is then refused or started.
  const confirm = async () => {
    await page.click("#btnConfirmRescan");
    await page.type("#pwdConfirmInput", PASSWORD);
    await page.keyboard.press("Enter");
    await page.waitForSelector("#pwdConfirmDialog", { hidden: true });
  };
  const refreshes = () =>
    page.evaluate(() => engine.calls.filter(([method]) => method === "refresh").length);
  await page.click("#navSettings");
  await page.click("#btnSettingsRescanWallet");
  const readHeight = () =>
    page.$eval("#rescanHeight", (field) => (field as HTMLInputElement).value);
  // This is the lowest block with a payment. By timestamp, block 3,000,001 would come first, and a
  // rescan from there would miss the payment in block 3,000,000.
  assert.equal(await readHeight(), "3000000");
  await page.click("#btnRescanCancel");
  // On the node's chain, the payment may be in an earlier block.
  await page.evaluate(() => engine.push({ chainProblem: "The node has other blocks." }));
  await page.click("#btnSettingsRescanWallet");
  // The suggestion is now 21,600 blocks lower: 3,000,000 − 21,600 = 2,978,400. With a block about
  // every two minutes, that is 30 days.
  assert.equal(await readHeight(), "2978400");
  // A full date is neither a block number nor a month, so the dialog reports a problem before it
  // asks for the password.
  await page.locator("#rescanHeight").fill("2026-01-31");
  await page.keyboard.press("Enter");
  await page.waitForSelector("#rescanProblem:not([hidden])");
  await page.locator("#rescanHeight").fill("2900000");
  await confirm();
  await page.waitForSelector("#rescanProblem:not([hidden])");
  assert.equal(
    await page.$eval("#rescanProblem", (line) => line.textContent),
    "Rescan failed: The node is away.",
  );

  const before = await refreshes();
  await page.evaluate(() => (engine.answers.rescan = { ok: true, stillRunning: true }));
  await confirm();
  await page.waitForSelector("#rescanDialog", { hidden: true });
  // A rescan that is still running counts as started: the dialog closes, and the wallet is
  // refreshed once to show the progress.
  assert.equal(await refreshes(), before + 1);
  const calls = await page.evaluate(() => engine.calls.filter(([method]) => method === "rescan"));
  // The refused attempt was recorded as well, so the last call is the one to compare. The height
  // is passed on as a number, not as the text of the field.
  assert.deepEqual(calls.at(-1), ["rescan", { password: PASSWORD, restoreHeight: 2_900_000 }]);
});
