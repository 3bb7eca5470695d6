import { createCloseQuestion } from "../../lib/session/close-question.js";
import { state } from "../state.js";

export { PAYMENT_OUT_TEXT } from "../../lib/session/close-question.js";
export const { mayCloseWallet, refuseDuringPayment } = createCloseQuestion(
  () => state.sendInProgress,
);
