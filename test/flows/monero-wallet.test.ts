// Monero's real wallet program on a private chain. The tests share it, and each continues where the last one
// ended.
import assert from "node:assert/strict";
import path from "node:path";
import { after, before, beforeEach, test } from "node:test";
import type { Page } from "puppeteer-core";
import {
  moneroIsMissing,
  startMonero,
  type MoneroNetwork,
  type NodeBehaviour,
} from "../../peers/monero/index.js";
import { WALLETS } from "../../peers/monero/ready-chain.js";
import { startMoneroApplication, walletFileIn } from "../support/monero-application.js";
import { saveSeed } from "../support/save-seed.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";
import { unlock, unlocked, waitForText } from "../support/zano-application.js";
import { openWalletForm } from "../support/wallet-chooser.js";

const PASSWORD = "correct horse";
/**
 * These are paths of the node's interface. The endpoint uses them as keys, both for counting
 * requests and for choosing which replies to delay or fail.
 */
const BLOCKS = "/getblocks.bin";
const PAYMENT = "/sendrawtransaction";

/**
 * Stays undefined when Monero's programs are missing. Every test is skipped then, but the hooks
 * still have to allow for it.
 */
let monero: MoneroNetwork;

before(async () => {
  if (!moneroIsMissing) monero = await startMonero();
});
// The question mark is needed although the type doesn't show it: `before` assigns nothing when the
// programs are missing.
after(() => monero?.stop());
// A test that failed halfway may have left troubles behind or the endpoint closed, so each test
// starts by undoing both. The keys are deleted one by one and the object is kept, since it belongs
// to the endpoint.
beforeEach(async () => {
  if (moneroIsMissing) return;
  for (const trouble of Object.keys(monero.endpoint.behaviour) as (keyof NodeBehaviour)[])
    delete monero.endpoint.behaviour[trouble];
  await monero.endpoint.reopen();
});

/**
 * Takes the ids of fields without the "#". A locator waits until its field can be used, so this
 * can be called right after the click that opens a form.
 */
async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await page.locator(`#${id}`).fill(text);
}

/** Fills in and submits the open restore form. */
async function restore(page: Page, name: "alice" | "bob"): Promise<void> {
  // The form gets no block height, so the history that the tests look for must turn up without
  // one. The name also becomes the file's name: a later test opens the restored wallet as "alice".
  await fill(page, {
    restoreName: name,
    restoreSeed: WALLETS[name].seed,
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await page.click("#btnRestoreConfirm");
  await page.waitForSelector("#accountView:not(.hidden)");
}

test(
  "a new wallet spends what it has mined, and the recipient finds the payment after a restore",
  { skip: moneroIsMissing },
  async (t) => {
    const { page } = await startMoneroApplication(t, { monero });
    await page.waitForSelector("#welcomeView:not(.hidden)");
    await page.click("#btnWelcomeCreate");
    await fill(page, {
      createName: "savings",
      createPassword: PASSWORD,
      createPassword2: PASSWORD,
    });
    await page.keyboard.press("Enter");
    await saveSeed(page);
    await page.waitForSelector("#accountView:not(.hidden)");
    // The wallet was made in the page, so its address is known only to the wallet program. The
    // test needs it to have a block mined to it.
    const address = await page.evaluate(async () => {
      const answer = await globalThis.monero.rpc({
        method: "get_address",
        params: { account_index: 0 },
      });
      return (answer as { data: { result: { address: string } } }).data.result.address;
    });

    // The order matters, as the second round builds on the first. One block to the wallet gives
    // its reward 1 of 60 confirmations, and 60 more bring it to 61, past the limit. `mine` is a
    // function so that mining waits for its round.
    for (const { mine, status } of [
      { mine: () => monero.mine(1, address), status: "1/60 conf" },
      { mine: () => monero.mine(60), status: "Confirmed" },
    ]) {
      // After an unlock the wallet reads new blocks at once.
      await page.click("#navLock");
      // Mining happens while the wallet is locked, so the unlock that follows is what reads the
      // new blocks.
      await mine();
      await unlock(page, PASSWORD);
      await unlocked(page);
      await page.click("#navWallet");
      await waitForText(page, "#historyList", status);
    }

    await page.click("#btnOpenSend");
    await pay(page, WALLETS.bob.subaddress, "0.25");
    await page.waitForSelector("#pwdConfirmDialog[open]");
    await page.type("#pwdConfirmInput", PASSWORD);
    await page.keyboard.press("Enter");
    await waitUntilSent(page);
    // The payment has to be in a block before Bob is restored, since "+0.25 XMR" stands for money
    // received, not for a payment under way.
    await monero.mine();

    await openWalletForm(page, "restore");
    await restore(page, "bob");
    await page.click("#navWallet");
    await waitForText(page, "#historyList", "+0.25 XMR");
  },
);

test(
  "a payment in no block yet isn't called received, and goes if the network drops it",
  { skip: moneroIsMissing },
  async (t) => {
    const senderFolder = temporaryFolder();
    const alice = monero.addWallet("alice", path.join(senderFolder, "alice"));
    const { rpc } = await monero.openWalletProgram(senderFolder);
    await rpc("open_wallet", { filename: "alice", password: alice.password });
    await rpc("refresh");
    const dataFolder = temporaryFolder();
    const bob = monero.addWallet("bob", walletFileIn(dataFolder, "bob"));
    // 1.111 XMR in atomic units. No block is mined afterwards, so the payment stays in the node's
    // pool, which is the state this test is about.
    await rpc("transfer", { destinations: [{ address: bob.address, amount: 1_111_000_000_000 }] });

    const { page } = await startMoneroApplication(t, { monero, dataFolder, walletFile: bob.file });
    await unlock(page, bob.password);
    await unlocked(page);
    await page.click("#navWallet");
    await waitForText(page, "#historyList li:first-child", "Receiving XMR");
    // Empties the node's pool, as if the network had dropped the payment. It was in no block, so
    // nothing is left of it, and the refresh must remove it from the list.
    await monero.rpc("flush_txpool");
    await page.click("#btnRefresh");
    await page.waitForFunction(
      () => !document.getElementById("historyList")!.textContent.includes("1.111"),
    );
  },
);

test(
  "survives a node that stops and returns, and one that loses its reply to a payment",
  { skip: moneroIsMissing },
  async (t) => {
    const dataFolder = temporaryFolder();
    const alice = monero.addWallet("alice", walletFileIn(dataFolder, "alice"));
    const { page } = await startMoneroApplication(t, {
      monero,
      dataFolder,
      walletFile: alice.file,
      config: { spendConfirm: false },
    });
    await unlock(page, alice.password);
    // Waiting for the full balance makes sure that the first scan is over before the connection
    // goes.
    await waitForText(page, "#sidebarAccountCard", "166.419");

    await page.click("#navWallet");
    // This closes the endpoint that the application talks to, not the node behind it. That is why
    // the next block can be mined while the wallet is offline.
    await monero.endpoint.close();
    await waitForText(page, "#sidebarStatus", "Offline");
    await monero.mine(1, alice.address);
    await monero.endpoint.reopen();
    // Nothing was clicked since the endpoint came back, so the application must have reconnected
    // and read the block by itself.
    await waitForText(page, "#historyList", "1/60 conf");

    const { behaviour, requests } = monero.endpoint;
    // The counts run on through all tests that share the network, so a test compares with the
    // count at its start. A path that was never asked for has no entry yet.
    const before = requests[PAYMENT] ?? 0;
    // The node keeps the payment but the connection breaks before its reply, so the sender can't
    // tell whether it went out.
    behaviour.payments = { takes: true, then: "resets" };
    await page.click("#btnOpenSend");
    await pay(page, WALLETS.bob.address, "2.5");
    // The trouble may end only after the request has arrived. Ended sooner, it would let the node
    // answer the payment normally, and the test would miss its case.
    await until("the node has the payment", () => requests[PAYMENT]! > before);
    behaviour.payments = undefined;
    await waitUntilSent(page);
    await page.click("#navWallet");
    await waitForText(page, "#historyList", "−2.5");
    const { tx_pool_size } = await monero.rpc<{ tx_pool_size: number }>("get_info");
    // Exactly one payment is in the pool, so the lost reply didn't lead to a second one. The count
    // relies on the pool being empty before: the test above flushed it.
    assert.equal(tx_pool_size, 1);
  },
);

test(
  "names a payment that a closed window cut off until the history shows it",
  { skip: moneroIsMissing },
  async (t) => {
    const dataFolder = temporaryFolder();
    const bob = monero.addWallet("bob", walletFileIn(dataFolder, "bob"));
    // Used twice with the same data folder, so the second application finds whatever the first one
    // stored about the payment.
    async function start() {
      const config = { spendConfirm: false };
      const options = { monero, dataFolder, walletFile: bob.file, config };
      const application = await startMoneroApplication(t, options);
      await unlock(application.page, bob.password);
      await unlocked(application.page);
      return application;
    }

    const first = await start();
    await waitForText(first.page, "#sidebarStatus", "Connected");
    const { behaviour, requests } = monero.endpoint;
    const before = requests[PAYMENT] ?? 0;
    // Here the node doesn't keep the payment and never replies, so the payment is still undecided
    // when the window closes.
    behaviour.payments = { takes: false, then: "hangs" };
    await first.page.locator("#btnOpenSend").click();
    await pay(first.page, WALLETS.alice.address, "3.75");
    await until("the node was given the payment", () => requests[PAYMENT]! > before);
    await first.insistOnQuit();

    const { page } = await start();
    await page.click("#navWallet");
    // The node still hangs on payments at this point. The notice therefore has to come from what
    // was stored before the window closed.
    await waitForText(page, "#unknownSends", "3.75 XMR to");
    // With the node well again, the payment must reach the history without any click, and the
    // notice must then go.
    behaviour.payments = undefined;
    await waitForText(page, "#historyList", "−3.75");
    await page.waitForSelector("#unknownSends[hidden]");
  },
);

test(
  "keeps the blocks read so far when the window is closed during a scan",
  { skip: moneroIsMissing },
  async (t) => {
    const dataFolder = temporaryFolder();
    const { behaviour, requests } = monero.endpoint;
    const countReplies = () => requests[BLOCKS] ?? 0;
    const before = countReplies();
    // Small, slow replies stretch the scan, so that there is time to close the window in the
    // middle of it.
    behaviour.blocksPerReply = 10;
    behaviour.delaysMs = { [BLOCKS]: 200 };
    const first = await startMoneroApplication(t, { monero, dataFolder });
    await first.page.locator("#btnWelcomeRestore").click();
    await restore(first.page, "alice");
    // Five requests at 10 blocks each cover about 50 blocks. Even if the last replies are still
    // under way, this is well over the 20 that the second start must find.
    await until("some blocks were read", () => countReplies() >= before + 5);
    // Quitting has to work, with exit code 0, even while the wallet program waits for a reply that
    // won't come.
    behaviour.failing = { [BLOCKS]: "hangs" };
    assert.equal(await first.quit(), 0);

    // The second application can't get any blocks at first, so a height above 20 can come only
    // from the saved file. With a working node, a scan from the start would pass the check too.
    behaviour.failing = { [BLOCKS]: "resets" };
    const { page } = await startMoneroApplication(t, {
      monero,
      dataFolder,
      walletFile: walletFileIn(dataFolder, "alice"),
    });
    await unlock(page, PASSWORD);
    await page.waitForFunction(
      async () => ((await globalThis.monero.state()).walletHeight ?? 0) > 20,
    );
    // Now the scan may finish. A payment from Alice's past shows that it went on correctly from
    // the saved point.
    behaviour.failing = undefined;
    await unlocked(page);
    await page.click("#navWallet");
    await waitForText(page, "#historyList", "−12.5 XMR");
  },
);
