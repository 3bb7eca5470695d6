// Makes a payment and, if its outcome is unclear, looks for it in the wallet.
import { isSendOutcomeUnknown, markSendOutcomeUnknown } from "../../../contract/error-marks.js";
import { createLogger } from "../../lib/logger.js";
import { keepUntilListed, payRecorded } from "../../lib/send/send-attempts.js";
import { SESSION_ENDED_TEXT } from "../../lib/send/send-flow.js";
import { showSendStatus } from "../../lib/send/send-status.js";
import { rpc, type RpcError } from "../rpc.js";
import { recordAnswered } from "./answered-payments.js";
import { checkFunds, repeatWarningFor, toAttempt, type Payment } from "./payment.js";

/** A payment that the wallet has made. */
export interface Transfer {
  tx_hash: string;
}

interface TransferLookup {
  transfers?: { type: string }[];
}

const TRANSFER_TIMEOUT_MS = 120_000;
/** The main process keeps trying to find out for longer than this. */
const LOOKUP_MS = 5 * 60_000;
const LOOK_EVERY_MS = 3000;

const log = createLogger("monero");

/**
 * Throws with the reason why nothing was sent, or with an error that is marked if the payment may have
 * gone out.
 */
export async function send(payment: Payment, sessionEnded: () => boolean): Promise<Transfer> {
  const unseenWarning = payment.repeatWarning ? "" : repeatWarningFor(payment);
  if (unseenWarning) throw new Error(unseenWarning);
  checkFunds(payment);
  const sent = await payRecorded(toAttempt(payment), async (expect) => {
    try {
      return await transfer(payment, sessionEnded);
    } catch (error) {
      const { txid } = error as RpcError;
      if (!isSendOutcomeUnknown(error) || !txid) throw error;
      await expect(txid);
      if (sessionEnded()) throw error;
      showChecking();
      if (await isFound(txid, payment.accountIndex, sessionEnded)) return { tx_hash: txid };
      throw error;
    }
  });
  keepUntilListed(toAttempt(payment), sent.tx_hash);
  // The payment has gone out, whether or not this can be saved.
  await recordAnswered(sent.tx_hash).catch((error: unknown) => {
    log.warn("a payment's hash could not be recorded:", error);
  });
  return sent;
}

async function transfer(
  { address, amountAtomic, accountIndex }: Payment,
  sessionEnded: () => boolean,
): Promise<Transfer> {
  const params = {
    // As text, because a number would lose digits of a large amount.
    destinations: [{ address, amount: String(amountAtomic) }],
    account_index: accountIndex,
    priority: 0,
  };
  if (sessionEnded()) throw new Error(SESSION_ENDED_TEXT);
  const { result } = await rpc<Transfer>("transfer", params, TRANSFER_TIMEOUT_MS);
  if (result?.tx_hash) return result;
  const message = "monero-wallet-rpc answered the transfer without a transaction id.";
  throw new Error(markSendOutcomeUnknown(message));
}

function showChecking(): void {
  showSendStatus({
    state: "sending",
    title: "Still working…",
    detail:
      "The wallet has not confirmed this payment yet. Checking whether it went out, which can take a few minutes. Do not send it again.",
  });
}

/** Waits for the wallet to list the payment. Returns false if it doesn't in time. */
async function isFound(
  txid: string,
  accountIndex: number,
  sessionEnded: () => boolean,
): Promise<boolean> {
  const params = { txid, account_index: accountIndex };
  const end = Date.now() + LOOKUP_MS;
  while (Date.now() < end && !sessionEnded()) {
    // The wallet also fails to answer while its node is away.
    const reply = await rpc<TransferLookup>("get_transfer_by_txid", params).catch(() => null);
    if (reply?.result?.transfers?.some(({ type }) => type !== "failed")) return true;
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
  }
  return false;
}
