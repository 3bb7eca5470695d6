// Swaps are noted like payments before they are handed over, so that one whose answer gets lost isn't repeated
// without a warning.
import {
  findUnknownSends,
  repeatSendWarning,
  type SendAttempt,
} from "../../lib/send/send-attempts.js";
import { state } from "../state.js";

/** In place of an address. The warning names it. */
export const SWAP_RECIPIENT = "the swap server";

/** `amount` is what the open wallet sends, as "1.5 ZANO". */
export const toSwapAttempt = (assetId: string, amount: string): SendAttempt => ({
  wallet: state.currentWalletFile,
  recipient: SWAP_RECIPIENT,
  assetId,
  amount,
});

/** Speaks of earlier swaps of the same asset that may have gone through; "" without any. */
export function repeatSwapWarning(attempt: SendAttempt): string {
  const amounts = findUnknownSends(attempt);
  return amounts.length ? repeatSendWarning({ amounts, recipient: SWAP_RECIPIENT }) : "";
}
