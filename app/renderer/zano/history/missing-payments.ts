// Payments that were made here stay in the history until they are confirmed, even if the wallet program no longer lists
// them.
import { getConfirmations } from "../../lib/amounts/confirmations.js";
import { createLogger } from "../../lib/logger.js";
import { createKeptRecord } from "../../lib/page/kept-record.js";
import { hasReadChain } from "../backend/has-read-chain.js";
import { currentRun, isViewOnly, isWalletUnread } from "../backend/program-state.js";
import { CONFIRMATION_THRESHOLD } from "../constants.js";
import { onSessionChange, state } from "../state.js";
import { findInHistory } from "./find-in-history.js";
import { sortUnconfirmed } from "./recent-txs.js";
import {
  getResultWalletHeight,
  getTransferSubtransfers,
  type RecentTxs,
  type Transfer,
} from "./transfer.js";
import { getSentRecipient } from "./tx-recipients.js";

interface KeptPayment {
  /** The address of the wallet that paid. */
  payer: string;
  /** As the wallet program listed it. */
  transfer: Transfer;
  /** When the payment was found to have failed, in epoch milliseconds. */
  failedAt?: number;
}

const DAY_MS = 24 * 60 * 60_000;
/** How long the network and the wallet program keep a payment that is in no block. */
const PENDING_MS = 4 * DAY_MS;
const FAILURE_SHOWN_MS = 30 * DAY_MS;

const log = createLogger("wallet");
/** Keyed by transaction hash. */
const payments = createKeptRecord<KeptPayment>("zuderud_eviduv_unconfirmed_payments");
/** The payments that this session has searched the whole history for in vain. */
let missing = new Set<string>();

onSessionChange(() => {
  missing = new Set();
});

/**
 * Takes the open wallet's newest transfers, and adds the payments that should be among them. Throws if the wallet program
 * doesn't answer.
 */
export async function addMissingPayments(answer: RecentTxs): Promise<RecentTxs> {
  const payer = state.walletAddress;
  // A view-only wallet doesn't see its payments.
  if (!payer || isViewOnly() || isWalletUnread()) return answer;
  await keepUnconfirmedPayments(payer, answer);
  const { transfers = [] } = answer;
  const listUnlisted = () =>
    [...payments.read()].filter(
      ([txId, kept]) =>
        kept.payer === payer && !isOld(kept) && !transfers.some(({ tx_hash }) => tx_hash === txId),
    );
  await searchFor(listUnlisted().filter(([, { failedAt }]) => !failedAt));
  const added = listUnlisted().map(([, { transfer, failedAt }]) => ({
    ...transfer,
    height: 0,
    confirmations: 0,
    is_failed: failedAt !== undefined,
  }));
  return { ...answer, transfers: sortUnconfirmed([...transfers, ...added]) };
}

/** Whether a payment that was made here has certainly failed. */
export const hasPaymentFailed = (txId: string) => payments.read().get(txId)?.failedAt !== undefined;

async function keepUnconfirmedPayments(payer: string, answer: RecentTxs): Promise<void> {
  const topHeight = getResultWalletHeight(answer) ?? state.walletHeight;
  const opened = new Map<string, KeptPayment>();
  const settled: string[] = [];
  for (const transfer of answer.transfers ?? []) {
    const { tx_hash: txId = "", is_failed } = transfer;
    const kept = payments.read().get(txId);
    const isSettled = is_failed || getConfirmations(transfer, topHeight) >= CONFIRMATION_THRESHOLD;
    if (isSettled && kept) settled.push(txId);
    const isNew = !kept || kept.failedAt;
    if (!isSettled && isNew && isPaymentMadeHere(transfer)) opened.set(txId, { payer, transfer });
  }
  await change(opened, settled);
}

/** Finds out which payments are in older blocks, and which have failed. */
async function searchFor(unlisted: [txId: string, kept: KeptPayment][]): Promise<void> {
  const isSameRun = currentRun();
  const overdue = new Map(unlisted.filter(([, { transfer }]) => isOverdue(transfer)));
  // The user may pay again, so only a complete history proves that a payment has failed.
  const canProve = overdue.size > 0 && (await hasReadChain());
  const wanted = unlisted
    .map(([txId]) => txId)
    .filter((txId) => !missing.has(txId) || (canProve && overdue.has(txId)));
  const found = await findInHistory(wanted);
  const lost = wanted.filter((txId) => !found.includes(txId));
  for (const txId of lost) missing.add(txId);
  if (!canProve || !isSameRun()) return change(new Map(), found);
  const failedAt = Date.now();
  const failed = [...overdue].filter(([txId]) => lost.includes(txId));
  await change(new Map(failed.map(([txId, kept]) => [txId, { ...kept, failedAt }])), found);
}

function isPaymentMadeHere(transfer: Transfer): boolean {
  if (!getSentRecipient(transfer.tx_hash ?? "")) return false;
  return getTransferSubtransfers(transfer).some(({ isIncome }) => isIncome === false);
}

const isOverdue = ({ timestamp = Infinity }: Transfer) =>
  Date.now() - timestamp * 1000 > PENDING_MS;

const isOld = ({ failedAt = Infinity }: KeptPayment) => Date.now() - failedAt > FAILURE_SHOWN_MS;

/** Never throws: the next refresh tries again. */
async function change(kept: Map<string, KeptPayment>, settled: string[]): Promise<void> {
  if (!kept.size && !settled.length) return;
  await payments
    .change((entries) => {
      for (const [txId, payment] of kept) entries.set(txId, payment);
      for (const txId of settled) entries.delete(txId);
      for (const [txId, payment] of entries) if (isOld(payment)) entries.delete(txId);
    })
    .catch((error: Error) => log.warn("could not record a payment:", error.message));
}
