// Explains why a payment can't be made while earlier ones are pending, and what the user can do about it.
import { satsToBtc } from "../amounts.js";
import type { Outpoint, PendingRecord } from "../model.js";
import { hasListedCoin } from "../pending/coins.js";
import { findSpender } from "../pending/history.js";
import { type PaymentObstacle, planObstacle } from "../pending/obstacles.js";
import { canGiveUp, resendUntil, statusOf } from "../pending/standing.js";
import { type BitcoinSession, hasReached } from "./session.js";
import { matureCoins } from "./spendable.js";

/**
 * Ends the two messages where waiting may lead nowhere, because the server doesn't list the coins
 * and no spender is known. It has to name the risk of paying twice, since a payment to another
 * address shares no coin by design.
 */
const ANOTHER_ADDRESS =
  "To pay now, use another address of the same recipient (for a swap, start a new order). If the earlier transaction goes through after all, both payments are made.";

/**
 * Also the answer for "must-share-coin", where reviewing again makes a new plan from the current
 * coins.
 */
export const COINS_CHANGED =
  "The wallet's coins changed since this preview — please review the transaction again";

export const NOT_CONNECTED = "Not connected to an Electrum server — check your internet connection";

/**
 * Used while connected. prepareSend chooses NOT_CONNECTED instead when the manager has no
 * connection.
 */
export const STILL_READING =
  "The wallet is still reading its coins from the server. Try again in a moment.";

/** Without `inputs`, before coins are chosen, only obstacles count that no choice of coins can avoid. */
export function assertNoObstacle(
  session: BitcoinSession,
  payment: { payScript: string; inputs?: readonly Outpoint[] },
): void {
  // Takes the whole pending list, including refused and given-up payments, since their signed
  // bytes may still be broadcast. prepareSend calls this twice: before planning, without inputs,
  // and again with the inputs of the finished plan.
  const obstacle = planObstacle(payment, matureCoins(session), session.pending);
  if (obstacle) throw new Error(obstacleMessage(session, obstacle));
}

/**
 * Has no default case, so under strict null checks a new kind of obstacle fails to compile until
 * it gets a message here. whyOutOfReach also calls this, with a "coins-held" obstacle that it
 * builds itself.
 */
export function obstacleMessage(session: BitcoinSession, obstacle: PaymentObstacle): string {
  switch (obstacle.kind) {
    case "same-address":
      return sameAddress(session, obstacle.record);
    case "paid-instead":
      return paidInstead(obstacle.record);
    case "coins-held":
      return coinsHeld(session, obstacle.records);
    case "cannot-share-coin":
      return cannotShareCoin(session, obstacle);
    case "must-share-coin":
      return COINS_CHANGED;
  }
}

/** How long until the user can give up on a payment that a server has taken. */
export function untilGiveUp(record: PendingRecord, now: number): string {
  // Rounds up, so the user isn't told to come back too early: 61,000 ms left gives 2 minutes. At
  // zero or below, the lower bound still gives 1 minute.
  const minutes = Math.max(1, Math.ceil((resendUntil(record) - now) / 60_000));
  return minutes === 1 ? "1 minute" : `${minutes} minutes`;
}

function sameAddress(session: BitcoinSession, record: PendingRecord): string {
  // Read once, so that the status, the right to give up and the minutes left in one message all
  // refer to the same moment.
  const now = session.now();
  const isStopped = statusOf(record, now) === "stopped";
  const payment = `An earlier payment of ${btc(record.amountSat)} BTC to this address`;
  const opening = isStopped
    ? `${payment} ${record.wasTaken ? "" : "did not go out and "}is still open (transaction ${record.txid}).`
    : `${payment} is still on its way (transaction ${record.txid}). ` +
      "The wallet does not pay the same address again meanwhile, so that it is not paid twice by mistake.";

  // Has to come before coinsGone: a coin that another transaction spent can be missing from the
  // server's list too, and the user would then read that the wallet can't tell what happened,
  // although History shows it.
  const spender = findSpender(record, session.history, session.txCache);
  if (spender) {
    return `${opening} Transaction ${spender}, which History shows, spends one of its coins. Wait until that transaction is confirmed.`;
  }
  // Comes before the advice to give up, because that advice wouldn't help here: the new payment
  // would need a coin that may no longer exist.
  if (coinsGone(session, record)) {
    return (
      `${opening} The server does not list the coins it spends, and the wallet cannot tell whether they still exist. ` +
      "If they do not, it will never show in History, and giving up on it there does not make this address payable again: " +
      `a new payment to it would have to spend one of those coins. ${ANOTHER_ADDRESS}`
    );
  }
  if (isStopped) {
    return (
      `${opening} Give up on it in History before paying this address again: ` +
      "the new payment then spends one of the same coins, so that only one of the two can ever go through."
    );
  }
  // Reached by payments that are still being sent. Giving up is offered at once if allowed, and
  // otherwise with the time left until then.
  if (canGiveUp(record, now)) {
    return `${opening} Wait for it to show in History, or give up on it there.`;
  }
  return `${opening} Wait for it to show in History. If it still has not in ${untilGiveUp(record, now)}, you can give up on it there.`;
}

function paidInstead({ paidInsteadSat, conflictTxid }: PendingRecord): string {
  return (
    `This address was paid ${btc(paidInsteadSat)} BTC by transaction ${conflictTxid}, which History shows, ` +
    "instead of a later payment to it that History lists as not made. " +
    "To pay this address again, dismiss that notice in History first."
  );
}

function coinsHeld(session: BitcoinSession, records: readonly PendingRecord[]): string {
  const now = session.now();
  const opening = `An earlier payment from this wallet is still open (transaction ${listIds(records)}) and holds coins this payment needs.`;
  // One payment that can't be given up yet is enough to change the advice, since its coins stay
  // held even if the user gives up on the others.
  const waiting = records.find((record) => !canGiveUp(record, now));
  return waiting
    ? `${opening} They are released when it shows in History. If it still has not in ${untilGiveUp(waiting, now)}, you can give up on it there.`
    : `${opening} They are released when it shows in History, or when you give up on it there.`;
}

/**
 * Goes from the most certain reason to the least: coins not read yet, coins held by an open
 * payment, block rewards too new, a known spender, and last no explanation. The later steps rely
 * on the earlier ones having been ruled out.
 */
function cannotShareCoin(
  session: BitcoinSession,
  { record, holders }: { record: PendingRecord; holders: readonly PendingRecord[] },
): string {
  const opening =
    `${retiredText(record)} A new payment to the same address has to spend one of those coins, ` +
    "so that only one of the two can ever go through.";
  // The checks below draw conclusions from the coins that are listed or missing. Before this
  // stage, a missing coin may just not have been read yet.
  if (!hasReached(session, "coins-confirmed")) {
    return `${opening} ${STILL_READING}`;
  }

  const now = session.now();
  if (holders.length > 0) {
    const holding = `${opening} Another payment from this wallet that is still open spends them (transaction ${listIds(holders)}). This address can be paid again once that payment is confirmed`;
    const waiting = holders.find((holder) => !canGiveUp(holder, now));
    return waiting
      ? `${holding}. If it has not shown in History in ${untilGiveUp(waiting, now)}, you can give up on it there instead.`
      : `${holding}, or once you have given up on it in History.`;
  }

  // No live payment spends these coins, so only the age of their blocks can be in the way.
  if (hasListedCoin(record, session.utxos)) {
    // The network's rules let a block reward be spent only after 100 confirmations, so waiting is
    // the one way out here.
    return `${opening} They are block rewards that are too new to be spent. This address can be paid again once their blocks have 100 confirmations.`;
  }

  const spender = findSpender(record, session.history, session.txCache);
  if (spender) {
    return `${opening} Transaction ${spender}, which is not confirmed yet, spends one of them. This address can be paid again once that transaction is confirmed.`;
  }
  // Replacing a parent transaction removes the coin it created, so the old payment can no longer
  // become valid. A record without parents has no such way out, and the text leaves it out.
  const orReplaced =
    record.parents.length > 0 ? " or replaces the transaction one of them came from" : "";
  // Neither the coins nor a spender are known, so the message promises no end to the wait and
  // offers another address instead.
  return (
    `${opening} The server does not list any of them now, and the wallet cannot tell whether they still exist. ` +
    "This address can be paid again once History shows that payment, or a confirmed transaction that spends one of its coins" +
    `${orReplaced}; it may be that none of these ever happens. ${ANOTHER_ADDRESS}`
  );
}

/** Describes a payment that the wallet no longer sends, although anyone who has its bytes can. */
function retiredText({ txid, amountSat, refusedAt, hidden }: PendingRecord): string {
  const payment = `a payment of ${btc(amountSat)} BTC to this address`;
  const stillPossible = "could still be broadcast for as long as the coins it spends exist.";
  // Tested first, because what isn't marked as refused is described below as given up by the user.
  // Callers must therefore pass a payment that is one of the two. keepAsRefused sets this mark.
  if (refusedAt !== null) {
    return `A server refused ${payment} after it had been handed the signed transaction (transaction ${txid}, which History does not list), so that transaction ${stillPossible}`;
  }
  const hid = hidden ? " and hid its row in History" : "";
  return `You gave up on ${payment}${hid} (transaction ${txid}), but its signed transaction ${stillPossible}`;
}

/** No server has the payment or lists its coins. Before the first refresh, an empty list proves nothing. */
function coinsGone(session: BitcoinSession, record: PendingRecord): boolean {
  // An accepted payment spends its own coins, so their absence from the list is expected and says
  // nothing about whether they are gone.
  const isKnown = hasReached(session, "complete") && record.acceptedAt === null;
  return isKnown && !hasListedCoin(record, session.utxos);
}

function btc(amountSat: string | null): string {
  // BigInt(null) throws, so an amount that the record doesn't have is shown as zero instead of
  // breaking the whole message.
  return satsToBtc(BigInt(amountSat ?? 0));
}

function listIds(records: readonly PendingRecord[]): string {
  return records.map(({ txid }) => txid).join(", ");
}
