// Pays a swap's deposit from the active account, in the same way as the Send view.
import { SEND_IN_PROGRESS_TEXT } from "../../lib/send/send-flow.js";
import { closeSendStatus, openSendStatus } from "../../lib/send/send-status.js";
import { confirmWithPassword } from "../../lib/session/password-confirm.js";
import { confirmDepositPayment } from "../../lib/swap/confirm-deposit.js";
import { MONERO_PAY_ASSETS } from "../../lib/swap/pay-assets.js";
import { XMR_ASSET } from "../../lib/swap/swap-assets.js";
import { describeConfirmedPayout } from "../../lib/swap-view/order/describe-payout.js";
import type { DepositPayer } from "../../lib/swap-view/page.js";
import { EXPLORER_TX_URL, FEE_TEXT } from "../constants.js";
import { getTxConfirmations } from "../history/load-history.js";
import { confirmAmountText, describePayment, type Payment } from "../send/payment.js";
import { send } from "../send/transfer.js";
import { currentSession, currentWallet, state } from "../state.js";
import { updateWallet } from "../wallet/render-wallet.js";

/**
 * What `prepare` hands to `send`: the payment as confirmed, with a test that is bound to the
 * session in which `prepare` began.
 */
interface ConfirmedDeposit {
  payment: Payment;
  isCurrent: () => boolean;
}

export const depositPayer: DepositPayer<ConfirmedDeposit> = {
  // A view-only wallet can't sign a payment, so it offers no assets. The address is that of the
  // first account in the list, not of the active one, and "" while no accounts are loaded.
  getWallet: () => ({
    walletFile: state.currentWalletFile,
    firstAddress: state.accounts[0]?.baseAddress ?? "",
    assets: state.program.isViewOnly ? [] : MONERO_PAY_ASSETS,
  }),

  async prepare({ address, amountAtomic }, order, getPriceUsd) {
    if (state.sendInProgress) throw new Error(SEND_IN_PROGRESS_TEXT);
    // Taken before the dialogs open. If the session ends while they wait for the user, the result
    // is null although both were confirmed.
    const isCurrent = currentSession();
    // `describePayment` needs an amount, so the caller must not come here with a deposit that has
    // none.
    const payment = describePayment({ address, amountAtomic: amountAtomic!, note: "" });
    const details = {
      amount: confirmAmountText(payment.amountAtomic),
      address,
      payout: describeConfirmedPayout(order, getPriceUsd),
      fee: FEE_TEXT,
      icon: XMR_ASSET.icon,
      warning: payment.repeatWarning,
    };
    // The password is asked for only once the deposit itself is accepted. Refusing either one
    // gives null and sends nothing.
    const isConfirmed =
      (await confirmDepositPayment(details)) && (await confirmWithPassword(currentWallet));
    return isConfirmed && isCurrent() ? { payment, isCurrent } : null;
  },

  /** The dialog covers the page, so the user can't send anything else or leave meanwhile. */
  async send({ payment, isCurrent }) {
    // Set before the first await, so that a `prepare` called from now on is refused.
    state.sendInProgress = true;
    openSendStatus("Monero");
    try {
      // The test is turned round here: the callback returns true once the session has ended.
      return (await send(payment, () => !isCurrent())).tx_hash;
    } finally {
      // Runs after a failure as well. If the flag stayed set, `prepare` would refuse each later
      // deposit.
      state.sendInProgress = false;
      closeSendStatus();
    }
  },

  // Undefined doesn't prove that the payment went through: it is also the answer for a transaction
  // that the list doesn't hold, as after a session change, which empties the list.
  findTrouble(txId) {
    const payment = state.transfers.find(({ txid }) => txid === txId);
    return payment?.bucket === "failed" ? "unconfirmed" : undefined;
  },
  getConfirmations: async (txId) => getTxConfirmations(txId),
  getExplorerUrl: (txId) => EXPLORER_TX_URL + txId,
  refreshWallet: () => void updateWallet(),
};
