// What spends or reveals takes a password that was confirmed a moment ago.
import { AUTHORIZATION_REQUIRED_ERROR } from "../../../bridge/error-marks.js";
import { hasGrantFor, spendConfirmRequired } from "../../wallets/password-records.js";

/** The user may do without the question before payments, never before the phrase is shown. */
export function assertBitcoinAuthorized(channel: "btc:send" | "btc:showSeed"): void {
  if (channel === "btc:send" && !spendConfirmRequired()) return;
  if (!hasGrantFor("bitcoin")) throw new Error(AUTHORIZATION_REQUIRED_ERROR);
}
