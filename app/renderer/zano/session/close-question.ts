/*
 * Supplies the shared close checks with a getter for the payment flag.
 */
import { createCloseQuestion } from "../../lib/session/close-question.js";
import { state } from "../state.js";

export const { holdWindow, mayCloseWallet, refuseDuringPayment } = createCloseQuestion(
  () => state.sendInProgress,
);
