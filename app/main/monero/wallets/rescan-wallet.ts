// Reads the chain again for the open wallet, from a block that the user chooses. The wallet program's own rescan
// always begins at the same block, runs in one go, and is undone if the program is ended on the way. So the wallet
// only forgets here what it has read. The scan that follows is like any other, and resumes where it was interrupted.
import type { Argument } from "../../../contract/channels.js";
import { markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { noteNewStart } from "../../wallets/restored-wallets.js";
import { findOpenWallet, verify } from "../../wallets/wallet-session.js";
import { currentWallet } from "../current-wallet.js";
import { assertOwnFiles } from "../open-files.js";
import { readOpenPayment } from "../payments/open-payment.js";
import { walletRpcCall } from "../rpc/calls.js";
import { getMoneroState } from "../state.js";
import { readNodeHeight } from "../sync/node-height.js";
import { inTurn, pauseScan } from "../turns.js";
import { closeMoneroWallet } from "./loaded-wallet.js";
import { openMoneroWallet } from "./open-wallet.js";
import { refuseBlockToCome } from "./restore-wallet.js";
import { type NewStart, readRecipe, startOver } from "./start-over.js";
import { newestWalletCall } from "./wallet-calls.js";
import { whileNotWhole } from "./whole-wallet.js";

/** Resolves once the wallet has started over. If it rejects, the wallet holds what it held before. */
export function rescanMoneroWallet(request: Argument<"monero:rescan">): Promise<void> {
  const { password, restoreHeight } = request;
  const isSameWallet = currentWallet();
  return inTurn(async () => {
    const open = findOpenWallet("monero");
    if (!open || !isSameWallet()) throw new Error("No Monero wallet is open.");
    const { walletFile } = open;
    // The wallet is opened again with it.
    if (!verify({ walletFile, password }).ok) throw new Error("Wrong password.");
    const nodeHeight = await readNodeHeight();
    if (!nodeHeight) {
      throw new Error(
        "The Monero node doesn't answer, and without it a rescan would leave the wallet empty. Check your internet connection, or choose another node in Settings.",
      );
    }
    refuseBlockToCome(restoreHeight, nodeHeight);
    await assertOwnFiles();
    const recipe = await pauseScan(async () => {
      // If the wallet can't read on, it never learns that its payments are in a block.
      if (!getMoneroState().chainProblem) await refuseUnmined();
      return readRecipe();
    });
    if (!isSameWallet()) throw new Error("The wallet was locked or changed in the meantime.");
    await whileNotWhole(() => closeAndStartOver({ walletFile, password, recipe, restoreHeight }));
  });
}

/** The wallet would consider the coins of these payments unspent, and every further payment would be refused. */
async function refuseUnmined(): Promise<void> {
  const params = { pending: true, all_accounts: true };
  const { result } = await walletRpcCall({ method: "get_transfers", params });
  const { pending = [] } = result as { pending?: unknown[] };
  // A payment whose outcome isn't known yet isn't listed.
  if (!pending.length && !(await readOpenPayment())) return;
  throw new Error(
    "A payment from this wallet isn't confirmed yet, and a rescan would lose track of it. Try again in a few minutes.",
  );
}

async function closeAndStartOver(start: NewStart): Promise<void> {
  const { walletFile, password, restoreHeight } = start;
  const closing = closeMoneroWallet();
  const isStillWanted = newestWalletCall();
  await closing;
  const starting = pauseScan(() => startOver(start)).then(() => {
    const scan = { chain: "monero", walletFile, startedAt: Date.now() } as const;
    markPendingFullScan({ ...scan, ...(restoreHeight > 0 && { startHeight: restoreHeight }) });
    noteNewStart(scan, restoreHeight);
  });
  // If it failed, the wallet opens as it was.
  await starting.catch(() => {});
  if (isStillWanted()) await openMoneroWallet({ walletFile, password });
  await starting;
}
