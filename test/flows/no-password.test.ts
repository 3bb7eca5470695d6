// Wallet files without a password, which the wallet programs of Zano and Monero also make.
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { startMoneroApplication, walletFileIn } from "../support/monero-application.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { pickWallet } from "../support/wallet-chooser.js";
import {
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

/**
 * The words are shown after a plain confirmation, with no password typed. The list's items run
 * together when read as text, so the words "abc def" are expected as "1 abc2 def".
 */
async function showWords(page: Page, seed: string): Promise<void> {
  await page.click("#navSettings");
  await page.locator("#btnViewSeed").click();
  await page.locator("#btnConfirmViewSeed").click();
  const numbered = seed.split(" ").map((word, index) => `${index + 1} ${word}`);
  await waitForText(page, "#skSeedWords", numbered.join(""));
}

/** Presses Enter in the empty field, and once more when the prompt asks for it. */
async function unlockWithoutPassword(page: Page, messageId: string): Promise<void> {
  await unlock(page, "");
  // The first Enter has to be refused with this question, as an empty field may be a slip. Waiting
  // for it keeps the second Enter from coming too early. The two kinds of wallet show it in
  // different elements, hence the parameter.
  await waitForText(page, messageId, "If this wallet has none, click Ok again.");
  await page.keyboard.press("Enter");
}

test("Zano: an empty field opens such a file, confirms a payment and shows the words", async (t) => {
  // A wallet with a password is opened first, so that there is one behind the prompt when the next
  // file is picked, and one to receive the payment.
  const { network, wallet, page } = await startZanoApplication(t);
  await unlock(page);
  await unlocked(page);
  const { walletsDir } = await page.evaluate(() => zano.getPaths());
  const open = network.createWallet(path.join(walletsDir, "open.zan"), "");
  // ZANO has 12 decimals, so this is 10 ZANO, enough for the payment of 1 and its fee.
  network.fund(open.address, 10n ** 13n);
  network.mine(20);
  await pickWallet(page, open.file);
  await unlock(page, "");
  await waitForText(page, "#unlockHint.error", "Password required.");
  // Cancelling after the first refusal must not count as consent: when the file is picked again
  // below, the question has to be asked anew.
  await page.click("#btnUnlockCancel");
  // The wallet behind the prompt is still open.
  await waitForText(page, "#walletView", "250");

  await pickWallet(page, open.file);
  await unlockWithoutPassword(page, "#unlockHint");
  await unlocked(page);
  await page.locator("#btnOpenSend").click();
  await page.click("#sendAssetSelect .assetDropdownTrigger");
  await page.locator("#sendAssetSelect .assetOption ::-p-text(ZANO)").click();
  await pay(page, wallet.address, "1");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  // A single click on Ok with the empty field is enough here, unlike at the unlock.
  await page.click("#btnPwdConfirmOk");
  await waitUntilSent(page);
  // The reload makes the page ask for the password again, so the two steps are tried on a wallet
  // that the application already knows.
  await page.reload();
  await unlockWithoutPassword(page, "#unlockHint");
  await unlocked(page);
  await showWords(page, open.seed);
});

test("Monero: an empty field opens such a file", { skip: moneroIsMissing }, async (t) => {
  const monero = await startMonero();
  t.after(() => monero.stop());
  const dataFolder = temporaryFolder();
  const { file, password, seed } = monero.addWallet("alice", walletFileIn(dataFolder, "savings"));
  // The ready wallet comes with a password, so Monero's own program removes it. This gives a file
  // like those that the program makes without one.
  const program = await monero.openWalletProgram(path.dirname(file));
  await program.rpc("open_wallet", { filename: "savings", password });
  await program.rpc("change_wallet_password", { old_password: password, new_password: "" });
  // The wallet program keeps its files locked while it has them open, so it has to end before the
  // application opens the same wallet.
  await program.stop();
  const { page } = await startMoneroApplication(t, { monero, dataFolder, walletFile: file });
  await unlockWithoutPassword(page, "#unlockLog");
  await unlocked(page);
  await showWords(page, seed);
});
