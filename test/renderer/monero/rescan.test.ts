import assert from "node:assert/strict";
import { test } from "node:test";
import { openUnlockedPage, PASSWORD, WALLET } from "../../support/monero-page.js";

test("explains a refused rescan, and follows one that has started", async () => {
  const page = await openUnlockedPage({
    answers: { verifyPassword: { ok: true }, rescan: { ok: false, error: "The node is away." } },
  });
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
  assert.equal(await refreshes(), before + 1);
  const calls = await page.evaluate(() => engine.calls.filter(([method]) => method === "rescan"));
  assert.deepEqual(calls.at(-1), ["rescan", { walletFile: WALLET }]);
});
