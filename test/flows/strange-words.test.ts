// Servers that write a fraud's message wherever they can. The pages speak only the application's own sentences.
import path from "node:path";
import { test } from "node:test";
import { startElectrum } from "../../peers/electrum/index.js";
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { startMoneroApplication, walletFileIn } from "../support/monero-application.js";
import { pay } from "../support/send-form.js";
import { assertOwnWords, STRANGE_WORDS } from "../support/strange-words.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

test("says in its own words why an Electrum server refuses a payment", async (t) => {
  const folder = temporaryFolder();
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  // `map` returns an array of unknown length, and the cast tells the compiler that there are
  // exactly two wallets.
  const [wallet, friend] = ["savings", "friend"].map((name) =>
    electrum.createWallet(path.join(folder, `${name}.btcw`), PASSWORD),
  ) as [ReturnType<typeof electrum.createWallet>, ReturnType<typeof electrum.createWallet>];
  // 5,000,000 satoshis are the 0.05 that the sidebar has to show later. The payment is made first,
  // so that the block mined next can contain it.
  electrum.fund(wallet.address, 5_000_000n);
  electrum.mine();
  electrum.behaviour.says = STRANGE_WORDS;
  const servers = { network: "signet", electrumServers: [electrum.server] };
  const config = { bitcoin: { ...servers, lastWalletPath: wallet.file } };
  const { page } = await startBitcoinApplication(t, { electrum, config });
  await unlock(page);
  await waitForText(page, "#sidebarBalanceAmount", "0.05");
  await page.locator("#btnOpenSend").click();
  const refusal = { refuse: "min relay fee not met" };
  // Only the broadcast is refused, after the wallet has opened and shown its balance. The server's
  // reason concerns the fee, so the page's sentence has to advise a higher one, without repeating
  // the server's text.
  electrum.behaviour.broadcast = { takes: false, then: refusal };
  await pay(page, friend.address, "0.01");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#sendLog", "Choose a higher fee");
  await assertOwnWords(page);

  // The error is set before the connection is cut, so that the application meets it when it
  // connects again.
  electrum.behaviour.errors = { "blockchain.headers.subscribe": "busy" };
  electrum.disconnect();
  await page.waitForSelector("[title*='choose a different server in Settings']");
  await assertOwnWords(page);
});

test("says in its own words what to do when a Zano node refuses everything", async (t) => {
  const { page, network, folder } = await startZanoApplication(t);
  const friend = network.createWallet(path.join(folder, "friend.zan"), PASSWORD);
  await unlock(page);
  await unlocked(page);
  await page.locator("#btnOpenSend").click();
  await waitForText(page, "#sendBalanceMax", "250 qUSD");
  // The trouble begins only after the unlock and the balance, so the refusal meets the payment and
  // not the opening of the wallet.
  network.troubleNode({ says: STRANGE_WORDS });
  await pay(page, friend.address, "12.5");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#sendLog", "choose another node in Settings");
  await assertOwnWords(page);
});

test(
  "says in its own words what to do when a Monero node has only words for an answer",
  { skip: moneroIsMissing },
  async (t) => {
    const monero = await startMonero();
    t.after(() => monero.stop());
    // The wallets lie in the folder that the application is then started with.
    const dataFolder = temporaryFolder();
    const alice = monero.addWallet("alice", walletFileIn(dataFolder, "alice"));
    const bob = monero.addWallet("bob", walletFileIn(dataFolder, "bob"));
    // The application names the node's height in some messages.
    const result = { status: "OK", height: STRANGE_WORDS };
    // A well-formed JSON-RPC answer with the status `OK`, but with text where the height should be
    // a number. It tests a reply that looks like a success, in contrast to an open refusal.
    const body = JSON.stringify({ id: "0", jsonrpc: "2.0", result });
    monero.endpoint.behaviour.failing = { get_info: { body } };
    const { page } = await startMoneroApplication(t, {
      monero,
      dataFolder,
      walletFile: alice.file,
    });
    await unlock(page, alice.password);
    await unlocked(page);
    // The wallet opens despite the useless node, so the send form can be reached and the payment
    // itself has to report the trouble.
    await page.locator("#btnOpenSend").click();
    await waitForText(page, "#sidebarSyncDetail", "Node not reachable");
    // Checked here and again after the payment, because the sidebar and the send log get their
    // messages at different moments.
    await assertOwnWords(page);
    await pay(page, bob.address, "0.1");
    await page.waitForSelector("#pwdConfirmDialog[open]");
    await page.type("#pwdConfirmInput", alice.password);
    await page.keyboard.press("Enter");
    await waitForText(page, "#sendLog", "choose another node in Settings");
    await assertOwnWords(page);
  },
);
