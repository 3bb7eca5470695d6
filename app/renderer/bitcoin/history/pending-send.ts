// The texts for payments that the wallet's history doesn't show yet. They say "Sent" only if a server has the
// payment, and promise to send it again only for as long as the wallet does that.
import type {
  AnswerView,
  BitcoinHistoryRow,
  PendingHistoryRow,
  PendingStanding,
  SendResult,
} from "../../../contract/records/bitcoin.js";
import { clockText } from "../../lib/amounts/time-text.js";
import { describeSent, type SendResultWords } from "../../lib/send/send-status.js";
import { formatBtc, toSatBig } from "../amounts.js";

export type RowAction = "give-up" | "hide" | "dismiss";

export interface PendingSendWords {
  label: string;
  status: string;
  tone: "warning" | "bad";
  /** Shown in place of the block. */
  when: string;
  /** What the user should know about the payment, or "". */
  notice: string;
  action: RowAction | null;
  /** False for a payment that doesn't reduce the balance. */
  isCounted: boolean;
}

export interface GiveUpQuestion {
  title: string;
  lines: string[];
  cancelLabel: string;
  confirmLabel: string;
}

interface Clock {
  now?: number;
  formatTime?: (time: number) => string;
}

/** What the texts about an unsettled payment are made from. */
interface Standing extends Pick<
  PendingStanding,
  "lastAnswer" | "recordsError" | "resendUntil" | "stoppedBecause"
> {
  now: number;
  /** `resendUntil` as text, or "". */
  until: string;
}

const UNCONFIRMED_HOLD_MS = 9000;

const ONE_PAYMENT =
  "The same transaction can only pay once, and until this payment is settled or you give up on it the wallet makes no other payment to its address.";
const SHARES_A_COIN =
  "every new payment from this wallet spends one of its coins where it can, and a new payment to the same address that cannot is refused";
/** Such coins may never come back, so nothing is promised about them. */
const COINS_NOT_LISTED =
  "The server does not list the coins it spends, so the wallet cannot tell whether they still exist.";
const DROPPED =
  "The network has dropped this payment, probably because its fee was too low. Give up on it, then pay again with a higher fee.";
const ANOTHER_ADDRESS =
  "To pay the same recipient, use another address of theirs (for a swap, start a new order). If this transaction goes through after all, both payments are made.";

export function isPendingSendRow(
  row: BitcoinHistoryRow | PendingHistoryRow,
): row is PendingHistoryRow {
  return "sendStatus" in row;
}

/** Returns null if there is nothing to say about the payment. */
export function pendingSendRowText(
  payment: PendingHistoryRow,
  clock: Clock = {},
): PendingSendWords | null {
  const standing = getStanding(payment, clock);
  const giveUp = payment.canGiveUp ? "give-up" : null;
  const isRefused = wasRefused(payment.lastAnswer);
  const isOver = payment.sendStatus === "failed" || payment.sendStatus === "given-up";
  if (!isOver && payment.spentBy && paidInsteadText(payment)) {
    return {
      label: "BTC payment",
      status: "Replaced",
      tone: "warning",
      when: "Not confirmed",
      notice: `Another transaction (${payment.spentBy}) pays this address ${paidInsteadText(payment)} in its place. It may be the same payment with a higher fee. Only one of the two can go through.`,
      action: giveUp,
      isCounted: false,
    };
  }
  switch (payment.sendStatus) {
    case "failed": {
      const isPaid = paidInsteadText(payment) !== "";
      return {
        label: isPaid ? "Paid by another transaction" : "Payment not made",
        status: isPaid ? "Not made" : "Failed",
        tone: "bad",
        when: "Not sent",
        notice: describeFailed(payment),
        action: "dismiss",
        isCounted: false,
      };
    }
    case "given-up":
      return {
        label: "Payment given up",
        status: "Given up",
        tone: "warning",
        when: "Not sent again",
        notice: describeGivenUp(payment),
        action: "hide",
        isCounted: false,
      };
    case "accepted": {
      // Until the wallet has been scanned, a payment can't count as missing from its history.
      const isMissing = giveUp && payment.coinsListed !== null;
      return {
        label: "Sent BTC",
        status: "Pending",
        tone: "warning",
        when: "Sent to the network",
        notice: isMissing
          ? "A server took this payment, but it has not shown in this wallet's history. If you no longer expect it to go through, you can give up on it."
          : "",
        action: isMissing ? giveUp : null,
        isCounted: true,
      };
    }
    case "stopped":
      return {
        ...describeStoppedBriefly(payment),
        tone: "bad",
        when: "Not sent again",
        notice: describeStopped(payment, standing),
        action: giveUp,
        isCounted: true,
      };
    case "unconfirmed":
      return {
        label: "Sent BTC",
        status: isRefused ? "Not accepted by the network" : "Not confirmed by the network",
        tone: "warning",
        when: isRefused ? "Still trying" : "Still sending",
        notice: payment.isDropped
          ? DROPPED
          : describeTrying(standing) + (giveUp ? " You can give up on it." : ""),
        action: giveUp,
        isCounted: true,
      };
    default:
      return null;
  }
}

/** A payment that has an id was signed and handed out, so it is never called failed. */
export function sendResultText(result: SendResult, clock: Clock = {}): SendResultWords {
  const txid = result.txid || "(submitted)";
  if (!result.broadcastUnconfirmed) {
    const detail =
      "It will appear in your history as soon as the network relays it. How soon it is confirmed depends on the fee rate that you chose.";
    return describeSent(detail, `Sent. Tx: ${txid}`);
  }
  const { title, detail } = describeUnconfirmed(result, getStanding(result, clock));
  return {
    state: "unconfirmed",
    title,
    detail,
    log: `${title}. Tx: ${txid}\n${detail}`,
    holdMs: UNCONFIRMED_HOLD_MS,
  };
}

export function giveUpConfirmText(payment: PendingStanding): GiveUpQuestion {
  const { taken, spentBy } = payment;
  const isUnlisted = areCoinsLost(payment);
  const coins = isUnlisted
    ? `${COINS_NOT_LISTED} If they do, they can be used for other payments again.`
    : spentBy
      ? describeSpender(spentBy)
      : "Its coins can be used for other payments.";
  return {
    title: "Give up on this payment?",
    lines: [
      `The wallet stops sending this payment and will not send it again. ${coins}`,
      ...(taken ? ["A server has taken this payment, so it may still go through."] : []),
      `A server that received the signed transaction could still broadcast it. So until that is no longer possible, ${SHARES_A_COIN}. That way only one of the two can ever go through.`,
      ...(isUnlisted
        ? [
            `While the server lists none of those coins, a new payment to the same address is refused. ${ANOTHER_ADDRESS}`,
          ]
        : []),
      "Giving up cannot be undone.",
    ],
    cancelLabel: "Keep it",
    confirmLabel: "Give up on it",
  };
}

function getStanding(
  payment: Omit<Standing, "now" | "until">,
  { now = Date.now(), formatTime = clockText }: Clock,
): Standing {
  const { resendUntil } = payment;
  return { ...payment, now, until: resendUntil > 0 ? formatTime(resendUntil) : "" };
}

/** Whether nothing explains why the server doesn't list the payment's coins. */
function areCoinsLost({ coinsListed, spentBy }: PendingStanding): boolean {
  return coinsListed === false && !spentBy;
}

function describeSpender(txid: string): string {
  return `Another transaction, which History shows, spends one of its coins (${txid}).`;
}

function wasRefused(answer: AnswerView | null): boolean {
  return Boolean(answer?.refused && answer.reason.trim());
}

/** Ends a sentence with the server's answer. Omits advice that a stopped payment has no use for. */
function because(answer: AnswerView | null, isStillSending = true): string {
  const reason = answer?.reason.trim();
  if (!answer || !reason) return ".";
  const advice = answer.refused || isStillSending ? answer.advice.trim() : "";
  return `: ${reason}.${advice && ` ${advice}`}`;
}

function notTakenAtOnce(answer: AnswerView | null): string {
  return wasRefused(answer)
    ? `The network refused this payment${because(answer)}`
    : "This payment was not handed to a server: the connection was gone.";
}

/** Continues the sentence "The wallet no longer sends it". */
function whyStopped({ stoppedBecause, resendUntil, now, until }: Standing): string {
  if (stoppedBecause === "clock") {
    return ": this computer's clock showed a time before the one the payment was signed at, so the wallet could not tell how long ago it was signed. A later change of the clock does not start it again";
  }
  if (resendUntil > 0 && resendUntil <= now) {
    return `: the time it keeps sending a payment for ended at ${until}`;
  }
  if (stoppedBecause === "age") {
    return ": the time it keeps sending a payment for was over by this computer's clock. A later change of the clock does not start it again";
  }
  return "";
}

function paidInsteadText({ paidInsteadSat }: PendingStanding): string {
  const amount = toSatBig(paidInsteadSat);
  return amount > 0n ? `${formatBtc(amount)} BTC` : "";
}

function describeFailed(payment: PendingHistoryRow): string {
  const { replacedTxid, conflictTxid } = payment;
  const by = conflictTxid ? ` (${conflictTxid})` : "";
  const reason = replacedTxid
    ? `One of the coins this payment spent never arrived: the transaction it was to come from (${replacedTxid}) was replaced by another${by}. So the network will never accept this payment.`
    : `One of the coins this payment used was spent by another transaction${by}, so the network will never accept it.`;
  const paid = paidInsteadText(payment);
  return paid
    ? `${reason} That transaction paid this address ${paid}, so this payment was not made and the address was not paid twice. Its other coins are available again. The wallet makes no new payment to this address until you dismiss this notice.`
    : `${reason} Nothing was paid, and its other coins are available again.`;
}

function describeGivenUp(payment: PendingHistoryRow): string {
  const fate = payment.taken
    ? "You gave up on this payment after a server had taken it, so it may still go through. If it does, it shows here as an ordinary payment."
    : "You gave up on this payment. If it goes through after all, it shows here as an ordinary payment.";
  const guard = `Its signed transaction could still be broadcast by a server that received it. Until that is no longer possible, ${SHARES_A_COIN}, so that only one of the two can ever go through.`;
  const unlisted = `${COINS_NOT_LISTED} While that is so, a new payment to the same address is refused. ${ANOTHER_ADDRESS}`;
  return [fate, guard, ...(areCoinsLost(payment) ? [unlisted] : [])].join(" ");
}

function describeStoppedBriefly({ recordsError, lastAnswer }: PendingHistoryRow) {
  if (!recordsError) return { label: "Payment not confirmed", status: "Stopped" };
  return wasRefused(lastAnswer)
    ? { label: "Payment refused", status: "Refused" }
    : { label: "Payment not sent", status: "Not sent" };
}

function describeStopped(payment: PendingHistoryRow, standing: Standing): string {
  const { canGiveUp, isDropped, spentBy } = payment;
  if (isDropped) return DROPPED;
  const { recordsError, lastAnswer, resendUntil, now, until } = standing;
  if (recordsError) {
    const restart =
      resendUntil > now
        ? `, but it could be sent again if the wallet is restarted before ${until}`
        : "";
    const advice = canGiveUp ? " Give up on it to make sure it is not sent." : "";
    return `${notTakenAtOnce(lastAnswer)} The wallet could not update its records (${recordsError}), so the payment is still listed here. The wallet does not send it again while it stays open${restart}.${advice}`;
  }
  const end = describeEnd(standing);
  if (spentBy) return `${end} ${describeSpender(spentBy)}`;
  if (!canGiveUp) return end;
  return areCoinsLost(payment)
    ? `${end} ${COINS_NOT_LISTED} You can give up on it, but while that is so its address stays closed to new payments. ${ANOTHER_ADDRESS}`
    : `${end} Give up on it to use its coins for other payments.`;
}

/** Describes a payment that the wallet has stopped sending without knowing its outcome. */
function describeEnd(standing: Standing): string {
  const { lastAnswer } = standing;
  const state = wasRefused(lastAnswer)
    ? "The network did not accept this payment"
    : "The wallet has no confirmation that the network has this payment";
  return `${state}${because(lastAnswer, false)} The wallet no longer sends it${whyStopped(standing)}.`;
}

function describeTrying({ lastAnswer, until }: Standing): string {
  const isRefused = wasRefused(lastAnswer);
  const state = isRefused
    ? "The network has not accepted this payment"
    : "The network has not confirmed receiving this payment";
  const effort = isRefused ? "trying" : "sending the same transaction";
  return `${state}${because(lastAnswer)} While this wallet is open and unlocked it keeps ${effort}${until && `, until ${until}`}. ${ONE_PAYMENT}`;
}

function describeUnconfirmed(
  { stopped }: SendResult,
  standing: Standing,
): { title: string; detail: string } {
  const { recordsError, lastAnswer, resendUntil, now, until } = standing;
  const isRefused = wasRefused(lastAnswer);
  if (!stopped) {
    return {
      title: isRefused ? "Payment not accepted yet" : "Payment not confirmed yet",
      detail: `${describeTrying(standing)} You can give up on it in History.`,
    };
  }
  if (!recordsError) {
    return {
      title: "Payment not confirmed",
      detail: `${describeEnd(standing)} Give up on it in History to use its coins for other payments.`,
    };
  }
  const restart =
    resendUntil > now ? ` and could be sent again if the wallet is restarted before ${until}` : "";
  return {
    title: isRefused ? "The network refused this payment" : "Payment not sent",
    detail: `${notTakenAtOnce(lastAnswer)} The wallet could not update its records (${recordsError}), so the payment is still listed in History${restart}. Give up on it in History to make sure it is not sent.`,
  };
}
