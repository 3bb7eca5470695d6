import type { JsonRpcReply, WalletRpcRequest } from "../../../contract/records/wallet-program.js";
import { currentWallet } from "../current-wallet.js";
import { walletRpcCall } from "../rpc/calls.js";
import { pauseScan } from "../turns.js";

/**
 * Makes or renames an account, also in the middle of a scan, and saves it: a crash would lose it, and with it
 * the sight of what was paid to it.
 */
export function changeMoneroAccounts(request: WalletRpcRequest): Promise<JsonRpcReply> {
  const isSameWallet = currentWallet();
  return pauseScan(async () => {
    if (!isSameWallet()) throw new Error("The wallet was locked or changed meanwhile.");
    const reply = await walletRpcCall(request);
    // Not a failure of the account: whoever heard of one would make a second account.
    await walletRpcCall({ method: "store" }).catch((error: Error) => {
      console.warn("[monero] store after a change of accounts failed:", error.message);
    });
    return reply;
  });
}
