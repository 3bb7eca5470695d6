// A wallet whose node has once given it false blocks, with Monero's real programs.
import { test } from "node:test";
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { WALLETS } from "../../peers/monero/ready-chain.js";
import { startMoneroApplication, walletFileIn } from "../support/monero-application.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, unlocked, waitForText } from "../support/zano-application.js";

test(
  "a wallet with false blocks leads to a rescan, and warns before a payment from then is repeated",
  { skip: moneroIsMissing },
  async (t) => {
    const monero = await startMonero();
    t.after(() => monero.stop());
    // The second node has an address and a chain of its own. Its `mine` extends that chain, while
    // `monero.mine` below extends the real one, so the two hold different blocks.
    const { address, mine } = await monero.startFalseNode();
    const dataFolder = temporaryFolder();
    const alice = monero.addWallet("alice", walletFileIn(dataFolder, "alice"));
    // Mined coins stay locked for 60 blocks. Of these 130 blocks the earlier ones are therefore
    // spendable, which gives Alice coins to pay with on the false chain.
    await mine(130, alice.address);
    await monero.mine(150);
    const { behaviour } = monero.endpoint;
    // The application keeps the same node address throughout this part. The endpoint behind it
    // passes on the false chain until this entry is deleted, so the wallet sees one node that
    // changes its story.
    behaviour.servesChainOf = address;
    const { page } = await startMoneroApplication(t, {
      monero,
      dataFolder,
      walletFile: alice.file,
      config: { spendConfirm: false },
    });
    // Submits the same recipient and amount as the payment below and doesn't wait for an outcome,
    // since each caller expects something other than success: first a refusal, and after the
    // rescan a warning about a repeat.
    async function tryToPay(): Promise<void> {
      await page.click("#btnOpenSend");
      await page.locator("#sendAddress").fill(WALLETS.bob.address);
      await page.locator("#sendAmount").fill("1.5");
      await page.click("#btnSend");
    }

    await unlock(page, alice.password);
    await unlocked(page);
    await waitForText(page, "#sidebarStatus", "Connected");
    await page.click("#btnOpenSend");
    await pay(page, WALLETS.bob.address, "1.5");
    await waitUntilSent(page);

    // From here the endpoint serves the real chain again, which knows neither the blocks that the
    // wallet has stored nor the payment it has just made.
    delete behaviour.servesChainOf;
    await page.click("#navLock");
    await unlock(page, alice.password);
    await unlocked(page);
    await waitForText(page, "#sidebarStatus", "Sync failed");
    await tryToPay();
    await waitForText(page, "#sendView", "choose Rescan wallet in Settings.");

    // Changes the node in the settings, then locks and unlocks, so that the wallet is opened anew
    // with that node. The status is left to the caller, because it differs from node to node.
    const useNode = async (daemonAddress: string) => {
      await page.evaluate(
        (node) => zano.configSet({ monero: { daemonAddress: node } }),
        daemonAddress,
      );
      await page.click("#navLock");
      await unlock(page, alice.password);
      await unlocked(page);
    };
    // The failure depends on the node: the wallet still fits the one whose blocks it holds, and
    // fails again with the real one.
    await useNode(address);
    await waitForText(page, "#sidebarStatus", "Connected");
    await useNode(monero.endpoint.address);
    await waitForText(page, "#sidebarStatus", "Sync failed");

    await page.click("#navSettings");
    await page.click("#btnSettingsRescanWallet");
    await page.click("#btnConfirmRescan");
    // The rescan asks for the password although `spendConfirm` is off, so that setting covers
    // payments but not this.
    await page.waitForSelector("#pwdConfirmDialog[open]");
    await page.type("#pwdConfirmInput", alice.password);
    await page.keyboard.press("Enter");
    await page.waitForSelector("#rescanDialog", { hidden: true });
    await waitForText(page, "#sidebarStatus", "Connected");
    await waitForText(page, "#sidebarAccountCard", "166.419");
    await page.click("#navWallet");
    // The rescan dropped the false blocks, and the real chain has no trace of the 1.5 XMR. The
    // payment must still be listed as one with an unknown result, or the user could pay twice
    // unawares.
    await waitForText(page, "#unknownSends", "1.5 XMR to");
    await tryToPay();
    await waitForText(page, "#confirmRepeatWarning", "may already have gone out");
  },
);
