// A wallet that was restored from a block after its payments, with Monero's real wallet program.
import { test } from "node:test";
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { WALLETS } from "../../peers/monero/ready-chain.js";
import { startMoneroApplication } from "../support/monero-application.js";
import { waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";

test("a rescan from the beginning finds missing funds", { skip: moneroIsMissing }, async (t) => {
  const monero = await startMonero();
  t.after(() => monero.stop());
  // The node reports the number of its blocks. The last one is thus at `height - 1`, and a restore
  // from there skips the payments in the blocks before it.
  const { height } = await monero.rpc<{ height: number }>("get_info");
  const { page } = await startMoneroApplication(t, { monero });
  await page.locator("#btnWelcomeRestore").click();
  // The keys are the ids of the form's fields, which the loop below turns into selectors.
  const form = {
    restoreSeed: WALLETS.alice.seed,
    restoreHeight: String(height - 1),
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  };
  for (const [id, text] of Object.entries(form)) await page.locator(`#${id}`).fill(text);
  await page.click("#btnRestoreConfirm");
  await waitForText(page, "#sidebarStatus", "Connected");
  // The zero balance matters: it shows that the restore really missed the funds. Without this
  // check, the amount after the rescan would prove nothing.
  await waitForText(page, "#sidebarAccountCard", "Unlocked: 0 XMR");

  await waitForText(page, "#emptyRestore", "received nothing on Monero since block");
  await page.locator("#emptyRestore ::-p-text(Rescan wallet…)").click();
  await page.click("#btnConfirmRescan");
  // A rescan has to be confirmed with the wallet's password, here the one chosen in the restore
  // form.
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#rescanDialog", { hidden: true });
  // This is the full balance of Alice's ready wallet, the same amount that other tests see when
  // they open her file directly.
  await waitForText(page, "#sidebarAccountCard", "Unlocked: 166.419");
  await page.waitForSelector("#emptyRestore", { hidden: true });
});
