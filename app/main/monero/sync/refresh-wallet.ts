// Makes the open wallet read what is new on the chain. Only throws errors that don't resolve themselves.
import type { JsonRpcReply, WalletRpcRequest } from "../../../contract/records/wallet-program.js";
import { refusalCodeOf } from "../../wallet-program/json-rpc.js";
import { currentWallet } from "../current-wallet.js";
import { walletRpcCall } from "../rpc/calls.js";
import { FAILURE_CODE, NO_CONNECTION_CODE } from "../rpc/refusal-codes.js";
import { countPauses, inTurn } from "../turns.js";
import { endFirstLook } from "./first-look.js";
import { getWatch } from "./monitor.js";
import { readNewBlocks } from "./other-chain.js";

export async function refreshMoneroWallet(request: WalletRpcRequest): Promise<JsonRpcReply> {
  const isSameWallet = currentWallet();
  await endFirstLook();
  let hasTriedAgain = false;
  for (;;) {
    const pauses = countPauses();
    try {
      const reply = await readNewBlocks(() => walletRpcCall(request));
      // The caller may want to pay at once, which isn't allowed while a scan is shown.
      await getWatch()?.noteRead();
      return reply;
    } catch (error) {
      const code = refusalCodeOf(error);
      if (code === FAILURE_CODE && isSameWallet()) await getWatch()?.noteFailedRead();
      if (code !== NO_CONNECTION_CODE || !isSameWallet()) throw error;
      if (countPauses() !== pauses) {
        // This application interrupted the reading, to save or to change the wallet. It continues after that.
        await inTurn(async () => {});
      } else if (hasTriedAgain) {
        throw error;
      } else {
        // The first call after a broken connection only discovers that.
        hasTriedAgain = true;
      }
      if (!isSameWallet()) throw error;
    }
  }
}
