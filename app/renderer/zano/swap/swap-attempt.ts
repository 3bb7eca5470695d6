// Like payments, swaps are recorded before they are handed over, so that one whose answer was lost isn't
// repeated without a warning.
import type { SendAttempt } from "../../lib/send/send-attempts.js";
import { state } from "../state.js";

/** Takes the place of an address. The warning shows it. */
export const SWAP_RECIPIENT = "the swap server";

/** `amount` is what the open wallet sends, in the form "1.5 ZANO". */
export const toSwapAttempt = (assetId: string, amount: string): SendAttempt => ({
  wallet: state.currentWalletFile,
  recipient: SWAP_RECIPIENT,
  assetId,
  amount,
});
