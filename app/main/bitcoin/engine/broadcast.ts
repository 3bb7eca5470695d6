// The only way in which the bytes of a payment leave the wallet.
import { isAnswered, isNotSent } from "../../request-errors.js";
import type { BroadcastAnswer, PendingRecord } from "../model.js";
import { describeAnswer, meansAlreadyKnown, safeQuote } from "../pending/answers.js";
import { mayHandOut } from "../pending/standing.js";
import { askWhetherHeld } from "./ask-whether-held.js";
import { type BitcoinSession, isOpen } from "./session.js";
import { stopOverdue } from "./view.js";

export type BroadcastOutcome =
  | { kind: "accepted" }
  | { kind: "rejected"; answer: BroadcastAnswer }
  /** The request never left. */
  | { kind: "not-sent" }
  /** The wallet no longer sends these bytes, so no server was asked. */
  | { kind: "withheld" }
  /** The payment may have gone out. */
  | { kind: "lost"; answer?: BroadcastAnswer };

/** Never throws. The request is written before anything is awaited. */
export async function broadcastOnce(
  session: BitcoinSession,
  record: PendingRecord,
): Promise<BroadcastOutcome> {
  stopOverdue(session);
  if (!mayHandOut(record, session.now())) return { kind: "withheld" };
  const { txid, hex } = record;
  try {
    const reply = await session.manager.request("blockchain.transaction.broadcast", [hex]);
    if (typeof reply === "string" && reply.toLowerCase() !== txid) {
      console.warn(
        `[btc] broadcast txid mismatch: built ${txid}, server said "${safeQuote(reply)}"`,
      );
    }
    return { kind: "accepted" };
  } catch (error) {
    if (isNotSent(error)) return { kind: "not-sent" };
    return isAnswered(error) ? readAnswer(txid, (error as Error).message) : { kind: "lost" };
  }
}

function readAnswer(txid: string, message: string): BroadcastOutcome {
  if (meansAlreadyKnown(message)) return { kind: "accepted" };
  const answer = describeAnswer(message);
  const reading = answer.refused ? "a refusal" : "no refusal";
  console.warn(
    `[btc] a server answered the broadcast of ${txid} with an error, read as ${reading} (${answer.code}); the server's words: "${safeQuote(message)}"`,
  );
  return { kind: answer.refused ? "rejected" : "lost", answer };
}

/**
 * Finds out whether a server has the payment. If it doesn't, it gets the same bytes again, which can't cause a
 * second payment. "missing": it answered, and doesn't have the payment now either.
 */
export async function askAndResend(
  session: BitcoinSession,
  record: PendingRecord,
): Promise<"taken" | "missing" | "unknown"> {
  const isAbandoned = () => !isOpen(session) || !session.pending.includes(record);

  const holding = await askWhetherHeld(session.manager, record.txid);
  if (holding === "unknown" || isAbandoned()) return "unknown";
  if (holding === "held") {
    markAccepted(session, record);
    return "taken";
  }

  const outcome = await broadcastOnce(session, record);
  if (isAbandoned()) return "unknown";
  if (outcome.kind === "accepted") {
    markAccepted(session, record);
    return "taken";
  }
  if ("answer" in outcome) record.lastAnswer = outcome.answer ?? null;
  // The server doesn't have it and won't get it, so the page must not say that the network has it.
  if (outcome.kind === "rejected" || outcome.kind === "withheld") {
    record.acceptedAt = null;
    if (record.wasTaken && !record.isDropped) {
      const isLost = await session.claims.isLost(record.txid);
      // A server may have taken it again meanwhile.
      record.isDropped = isLost && record.acceptedAt === null;
    }
  }
  return "answer" in outcome || outcome.kind === "withheld" ? "missing" : "unknown";
}

export function markAccepted(session: BitcoinSession, record: PendingRecord): void {
  record.acceptedAt ??= session.now();
  record.wasTaken = true;
  record.isDropped = false;
  record.lastAnswer = null;
}
