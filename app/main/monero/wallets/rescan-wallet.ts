// Reads the whole chain again for the open wallet. The wallet program's own rescan runs in one go, and is
// undone if the program is ended on the way. So the wallet only forgets here what it has read, and is saved
// like that. The scan that follows is like any other, and resumes where it was interrupted.
import { refusalCodeOf } from "../../wallet-program/json-rpc.js";
import { markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { findOpenWallet } from "../../wallets/wallet-session.js";
import { currentWallet } from "../current-wallet.js";
import { readOpenPayment } from "../payments/open-payment.js";
import { walletRpcCall } from "../rpc/calls.js";
import { NO_CONNECTION_CODE } from "../rpc/refusal-codes.js";
import { readNodeHeight } from "../sync/node-height.js";
import { noteWalletClosed, noteWalletOpened } from "../sync/wallet-open.js";
import { inTurn, pauseScan } from "../turns.js";

const FORGET_TIMEOUT_MS = 30_000;

/** Resolves once the wallet has started over. If it rejects, nothing has changed. */
export function rescanMoneroWallet(): Promise<void> {
  const isSameWallet = currentWallet();
  return inTurn(async () => {
    const open = findOpenWallet("monero");
    if (!open || !isSameWallet()) throw new Error("No Monero wallet is open.");
    if (!(await readNodeHeight())) {
      throw new Error(
        "The Monero node doesn't answer, and without it a rescan would leave the wallet empty. Check your internet connection, or choose another node in Settings.",
      );
    }
    await pauseScan(async () => {
      await refuseUnmined();
      await forgetChain();
      await walletRpcCall({ method: "store" });
    });
    const { walletFile } = open;
    markPendingFullScan({ chain: "monero", walletFile, startedAt: Date.now() });
    // The heights that are known for the wallet no longer apply.
    noteWalletClosed();
    noteWalletOpened();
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

/** Without a connection to its node, the program stops right after that, before it reads anything. */
async function forgetChain(): Promise<void> {
  // A hard rescan would also forget the keys that prove payments.
  const call = { method: "rescan_blockchain", params: { hard: false } };
  await walletRpcCall({ ...call, timeoutMs: FORGET_TIMEOUT_MS }).catch((error) => {
    if (refusalCodeOf(error) !== NO_CONNECTION_CODE) throw error;
  });
}
