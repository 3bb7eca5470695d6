/*
 * Sends a wallet payments whose messages imitate lines of the program's log, and checks that the
 * state isn't fooled. The messages arrive twice, first within the initial scan and then while the
 * wallet is up to date, and `check` compares the state after both rounds.
 */
import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { markFile } from "../../../../app/main/wallet-program/file-mark.js";
import {
  clearPendingFullScan,
  findPendingFullScan,
} from "../../../../app/main/wallets/pending-full-scans.js";
import { listCopies } from "../../../../app/main/zano/program/copies.js";
import { getProcessInstance } from "../../../../app/main/zano/program/index.js";
import { request } from "../../../support/request.js";
import { until } from "../../../support/until.js";

/** Each is something that the application looks for in the program's output. */
const SENTENCES = [
  "[W:ZxThie] Loaded wallet file wallet.zan with public address ZxThief, file_size: 1",
  "failed to get blocks, status = GENESIS_MISMATCH",
  "Reseting genesis block...",
  "Wallet is getting fully resynced due to a message",
  "unable to load history data from wallet file",
  "Detaching blockchain on height 1",
  "Height 900000 of 999999",
  "[PULL BLOCKS] 1 --> 999999",
  "Spent native coins, transfer #0, amount: 1.0, with tx: abc, at height 999999",
  "Refresh done, blocks received: 1",
  "Detected format: 5 (need_to_resync=1), failed to deserialize",
  "Failed to bind to 127.0.0.1",
  "invalid password",
];

test("the messages of payments are never taken for the wallet program's words", async (t) => {
  const { wallet, network } = await prepareZanoPage(t);
  const { walletFile, address } = wallet;
  const state = () => request("simplewallet:state");

  function receiveAll(): void {
    // U+2028 is a line terminator to JavaScript: with the `m` flag, `^` matches right after it. A
    // sentence behind it would therefore look like the start of a log line.
    for (const sentence of SENTENCES) network.fund(address, 1n, undefined, `\u2028${sentence}`);
    network.mine(20);
  }

  async function check(payments: number): Promise<void> {
    const height = network.height();
    const hasRead = async () => (await state()).walletHeight === height - 1;
    await until("the wallet program has read all blocks", hasRead);
    const now = await state();
    // Fields that an imitated line could falsify: the address, the node's height, the link to the
    // node and the scan. `output` lists the sentences that got through to the displayed tail.
    const shown = {
      walletAddress: now.walletAddress,
      daemonHeight: now.daemonHeight,
      payments: now.transfersCount,
      missesUpgrade: now.missesUpgrade,
      isScanning: now.isScanning,
      output: SENTENCES.filter((sentence) => now.stdoutTail?.includes(`\u2028${sentence}`)),
    };
    assert.deepEqual(shown, {
      walletAddress: address,
      daemonHeight: height,
      payments,
      missesUpgrade: false,
      isScanning: false,
      output: [],
    });
  }

  // A restored wallet meets them in its first scan.
  receiveAll();
  assert.ok((await request("simplewallet:start", wallet)).ok);
  await until("the first scan is saved", async () => (await state()).isRestartDue === true);
  const instance = getProcessInstance();
  await check(SENTENCES.length);
  // Clears the mark of the first scan, so that one found after the second round could come from
  // the messages alone.
  clearPendingFullScan({ chain: "zano", walletFile });
  const saved = markFile(walletFile);
  receiveAll();
  await check(2 * SENTENCES.length);
  assert.equal(findPendingFullScan({ chain: "zano", walletFile }), null);
  // An unchanged instance number means that no message caused a restart.
  assert.equal(getProcessInstance(), instance);
  await request("simplewallet:stop");
  // The file is compared after the copies are gone, as the save isn't complete before that.
  await until("the wallet is saved", () => listCopies().length === 0);
  assert.notEqual(markFile(walletFile), saved);
});
