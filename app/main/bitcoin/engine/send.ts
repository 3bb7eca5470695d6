// Signs a payment as it was reviewed and broadcasts it. Its record is on disk before its bytes leave, so
// that a lost reply, a quit or a crash can't make the wallet pay twice. A payment that may have gone out is
// never reported as failed.
import type { SendResult } from "../../../contract/records/bitcoin.js";
import { waitForDrive } from "../../silent-drives.js";
import { markHandedOut } from "../../wallets/handed-out.js";
import { satsToBtc, toSats } from "../amounts.js";
import { assertPlanFeeAllowed, feeWarnings } from "../fee-policy.js";
import type { BroadcastAnswer, PendingRecord, SignedTx, TxPlan } from "../model.js";
import { answerText, answerView } from "../pending/answers.js";
import { keysOf } from "../pending/coins.js";
import { createRecord } from "../pending/create-record.js";
import { recordsErrorText } from "../pending/records-error.js";
import { RESEND_WINDOW_MS, stoppedBecause } from "../pending/standing.js";
import { outpointKey } from "../tx/coin.js";
import { buildAndSign } from "../tx/sign.js";
import { broadcastOnce, markAccepted } from "./broadcast.js";
import { forgetRecord, keepAsRefused } from "./first-answer.js";
import { privateKeyOf } from "./keys.js";
import { readVerdict, settleLostBroadcast } from "./lost-reply.js";
import { assertNoObstacle, COINS_CHANGED, NOT_CONNECTED } from "./obstacles.js";
import { assertRecordsUsable, savePendingSends, whyNotSaved } from "./records.js";
import { refreshInDoubt, scheduleRefresh } from "./refresh.js";
import { saveAnswers } from "./resend.js";
import { type BitcoinSession, type HeldPlan, isOpen, requireSession } from "./session.js";
import { allCoins } from "./spendable.js";
import { publishPendingSends } from "./view.js";

const CLOSED_MEANWHILE = "Nothing was sent. The wallet was closed before the payment went out.";
interface SendArguments {
  planId: string;
  acknowledgedFeeSat?: unknown;
}

export async function send({ planId, acknowledgedFeeSat }: SendArguments): Promise<SendResult> {
  const session = requireSession();
  await session.manager.connectNow();
  await waitForDrive(session.walletFile);
  if (!isOpen(session)) throw new Error(CLOSED_MEANWHILE);
  const held = session.plans.find(planId);
  const { plan, payScript } = held;
  assertPlanFeeAllowed(plan);
  assertFeeAcknowledged(plan, acknowledgedFeeSat);
  if (!session.manager.connected) throw new Error(NOT_CONNECTED);
  assertRecordsUsable(session);
  assertStillPossible(session, planId, held);

  const built = await sign(session, plan);
  if (!isOpen(session)) throw new Error(CLOSED_MEANWHILE);

  // Another payment may have taken these coins meanwhile. Nothing may be awaited from here until the broadcast
  // has been written: otherwise two payments could pass this check together.
  assertNoObstacle(session, { payScript, inputs: plan.inputs });
  const { record, replaced } = addRecord(session, plan, built);
  session.plans.clear();
  session.inFlight.add(record.txid);
  publishPendingSends(session);
  try {
    const isTaken = await broadcast(session, record, replaced);
    return describeResult(session, record, { built, isTaken });
  } finally {
    session.inFlight.delete(record.txid);
    publishPendingSends(session);
  }
}

function assertFeeAcknowledged(plan: TxPlan, acknowledgedFeeSat: unknown): void {
  const warnings = feeWarnings(plan);
  if (warnings.length === 0 || isFeeAcknowledged(plan, acknowledgedFeeSat)) return;
  const fee = satsToBtc(plan.feeSat);
  throw new Error(
    warnings.every(({ code }) => code === "fee-share-high")
      ? `Nothing was sent. The network fee for this payment (${fee} BTC) is a large part of the amount being sent and was not confirmed separately.`
      : `Nothing was sent. The network fee for this payment is unusually high (${fee} BTC) and was not confirmed separately.`,
  );
}

/** Only the exact fee counts, so that a confirmation for another plan can't pass. */
function isFeeAcknowledged({ feeSat }: TxPlan, acknowledgedFeeSat: unknown): boolean {
  try {
    return toSats(acknowledgedFeeSat) === feeSat;
  } catch {
    return false;
  }
}

/** The records and the coins may have changed since the review. */
function assertStillPossible(
  session: BitcoinSession,
  planId: string,
  { plan, payScript }: HeldPlan,
): void {
  try {
    assertNoObstacle(session, { payScript, inputs: plan.inputs });
    const known = keysOf(allCoins(session));
    if (!plan.inputs.every((coin) => known.has(outpointKey(coin)))) throw new Error(COINS_CHANGED);
  } catch (error) {
    session.plans.delete(planId);
    throw error;
  }
}

async function sign(session: BitcoinSession, plan: TxPlan): Promise<SignedTx> {
  try {
    return await buildAndSign({
      plan,
      networkName: session.network,
      getPrivateKey: (coin) => privateKeyOf(session, coin),
    });
  } catch (error) {
    throw isOpen(session) ? error : new Error(CLOSED_MEANWHILE, { cause: error });
  }
}

function addRecord(session: BitcoinSession, plan: TxPlan, built: SignedTx) {
  const toAddress = plan.outputs[0]?.address ?? "";
  const { txCache } = session;
  const earlier = [...session.unsettled, ...session.pending];
  const record = createRecord({ built, plan, toAddress, now: session.now(), txCache, earlier });
  // Repeating a payment that was given up or refused can give the very same transaction.
  const replaced = session.pending.find(({ txid }) => txid === record.txid);
  const before = session.pending;
  session.pending = [...before.filter((other) => other !== replaced), record];
  try {
    savePendingSends(session);
  } catch (error) {
    session.pending = before;
    throw new Error(
      `The wallet could not save its record of this payment, so the payment was not sent${whyNotSaved(session, error)}`,
      { cause: error },
    );
  }
  return { record, replaced };
}

/** Returns whether a server has it. Throws only if it is certain that nothing is being paid. */
async function broadcast(
  session: BitcoinSession,
  record: PendingRecord,
  replaced: PendingRecord | undefined,
): Promise<boolean> {
  const outcome = await broadcastOnce(session, record);
  let verdict: ReturnType<typeof readVerdict> = "accepted";
  switch (outcome.kind) {
    case "accepted":
      markAccepted(session, record);
      saveAnswers(session);
      break;
    case "lost":
      if (outcome.answer) record.lastAnswer = outcome.answer;
      verdict = await settleLostBroadcast(session, record);
      break;
    case "rejected": {
      const written = await keepAsRefused(session, record, replaced);
      // The wallet hasn't heard yet that one of its coins is gone.
      if (outcome.answer.code === "inputs-missing") refreshInDoubt(session);
      if (written === "written") throw markHandedOut(new Error(refusalText(outcome.answer)));
      if (written !== "settled") return stopInMemory(session, record, written.why, outcome.answer);
      verdict = readVerdict(session, record);
      break;
    }
    case "not-sent":
    case "withheld": {
      const written = await forgetRecord(session, record, replaced);
      if (written === "written") throw new Error(NOT_CONNECTED);
      if (written !== "settled") return stopInMemory(session, record, written.why);
      verdict = readVerdict(session, record);
      break;
    }
  }
  if (verdict === "failed") throw markHandedOut(new Error(failedText(record)));
  scheduleRefresh(session, session.timing.afterSendRefreshMs);
  return verdict === "accepted";
}

/** The file still lists the payment as one to be sent, so the user must not be told that it is over. */
function stopInMemory(
  session: BitcoinSession,
  record: PendingRecord,
  recordsError: PendingRecord["recordsError"],
  lastAnswer: BroadcastAnswer | null = null,
): false {
  Object.assign(record, { stoppedAt: session.now(), recordsError, lastAnswer });
  return false;
}

function refusalText(answer: BroadcastAnswer): string {
  return `The server refused this payment: ${answerText(answer)} The payment can be made again.`;
}

function failedText({ conflictTxid, replacedTxid, paidInsteadSat }: PendingRecord): string {
  const reason = replacedTxid
    ? `one of its coins never arrived, because the transaction it was to come from was replaced by another (${conflictTxid})`
    : `one of its coins was spent by another transaction (${conflictTxid})`;
  if (paidInsteadSat === null) return `This payment cannot be made: ${reason}. Nothing was paid.`;
  const paid = satsToBtc(BigInt(paidInsteadSat));
  return `This payment was not made: ${reason}. That transaction paid this address ${paid} BTC, so the address was not paid twice.`;
}

function describeResult(
  session: BitcoinSession,
  record: PendingRecord,
  { built, isTaken }: { built: SignedTx; isTaken: boolean },
): SendResult {
  return {
    txid: record.txid,
    feeSat: String(built.feeSat),
    vsize: built.vsize,
    broadcastUnconfirmed: !isTaken,
    lastAnswer: answerView(record.lastAnswer),
    resendUntil: record.createdAt + RESEND_WINDOW_MS,
    stopped: record.stoppedAt !== null,
    stoppedBecause: stoppedBecause(record, session.now()),
    recordsError: recordsErrorText(record.recordsError),
  };
}
