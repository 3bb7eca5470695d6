// What a page shows for a payment whose answer was lost.
import { SEND_OUTCOME_UNKNOWN_TOKEN } from "../../../contract/error-marks.js";

export const SEND_OUTCOME_UNKNOWN_TEXT =
  "The wallet did not confirm this payment, so it may have been sent. Check History before you send it again.";

export function withoutSendOutcomeToken(message?: string | null): string {
  return (message ?? "")
    .replaceAll(`${SEND_OUTCOME_UNKNOWN_TOKEN} `, "")
    .replaceAll(SEND_OUTCOME_UNKNOWN_TOKEN, "")
    .trim();
}
