// The Ethereum-specific parts of sending a payment.
import { describeFailedPayment } from "../../lib/send/failed-payment.js";
import { createSendFlow } from "../../lib/send/send-flow.js";
import { isSameAddress } from "../../lib/swap/order/same-account.js";
import { renderWallet } from "../session/render-wallet.js";
import { session, state } from "../state.js";
import { getPayAssets } from "../swap/deposit-payer.js";
import { txNotes } from "../tx-notes.js";
import { onViewShown } from "../views.js";
import { confirmPlan } from "./confirm-plan.js";
import { paintConfirmation } from "./confirmation.js";
import { initContacts } from "./contacts.js";
import { planPayment, sendPlan } from "./payment.js";
import { describeSendResult } from "./result-text.js";

/** The payment that took this one's place may be this very payment, confirmed twice. */
const NONCE_TAKEN_CODE = "nonce-taken";

export function createSendPage(resetForm: () => void) {
  const { findContact, promptSaveRecipient } = initContacts();
  return createSendFlow({
    network: "Ethereum",
    state,
    session,
    onViewShown,
    txNotes,
    plan: planPayment,
    getPayment: ({ toAddress, asset, amountAtomic }) => ({
      address: toAddress,
      asset: getPayAssets().find(({ tokenAddress = "" }) =>
        isSameAddress(tokenAddress, asset?.address ?? ""),
      ),
      amountAtomic: BigInt(amountAtomic),
    }),
    findContact,
    paintConfirmation,
    confirmPlan,
    send: sendPlan,
    describeFailure,
    async isConnected() {
      await eth.estimateFee();
      return !state.lastEthState?.isWaitingForBlock;
    },
    describeResult: (result, plan) => ({
      ...describeSendResult(result, plan),
      txId: result.hash,
      standing: "pending",
    }),
    resetForm,
    afterSent({ toAddress }) {
      void renderWallet();
      void promptSaveRecipient(toAddress);
    },
  });
}

function describeFailure(error: unknown): string {
  const { code, message } = error as Error & { code?: unknown };
  return code === NONCE_TAKEN_CODE ? message : describeFailedPayment(error);
}
