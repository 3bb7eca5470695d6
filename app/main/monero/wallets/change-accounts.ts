import type { JsonRpcReply, WalletRpcRequest } from "../../../contract/records/wallet-program.js";
import { currentWallet } from "../current-wallet.js";
import { walletRpcCall } from "../rpc/calls.js";
import { pauseScan } from "../turns.js";

/**
 * Creates or renames an account, even in the middle of a scan, and saves the wallet. A crash would otherwise
 * lose the account, and what was paid to it would no longer show.
 */
export function changeMoneroAccounts(request: WalletRpcRequest): Promise<JsonRpcReply> {
  const isSameWallet = currentWallet();
  return pauseScan(async () => {
    if (!isSameWallet()) throw new Error("The wallet was locked or changed in the meantime.");
    const reply = await walletRpcCall(request);
    // The account exists, so this isn't reported as an error: the user would create a second one.
    await walletRpcCall({ method: "store" }).catch((error: Error) => {
      console.warn("[monero] store after a change of accounts failed:", error.message);
    });
    return reply;
  });
}
