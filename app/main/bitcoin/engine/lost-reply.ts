// Finds out what became of a payment whose broadcast got no clear answer.
import { setTimeout as pause } from "node:timers/promises";
import { withTimeLimit } from "../../time-limit.js";
import type { PendingRecord } from "../model.js";
import { askAndResend } from "./broadcast.js";
import { type BitcoinSession, isOpen } from "./session.js";

/** Asks for a while, even across reconnects. After that, the checks that follow every refresh take over. */
export async function settleLostBroadcast(
  session: BitcoinSession,
  record: PendingRecord,
): Promise<"accepted" | "failed" | "unknown"> {
  const { lostReplySpanMs, lostReplyRounds, lostReplyPauseMs } = session.timing;
  const deadline = Date.now() + lostReplySpanMs;
  const timeLeft = () => Math.max(0, deadline - Date.now());

  for (let round = 0; round < lostReplyRounds; round++) {
    if (round > 0) await pause(Math.min(lostReplyPauseMs, timeLeft()));
    const verdict = readVerdict(session, record);
    if (verdict) return verdict;
    if (timeLeft() === 0) break;
    if (!session.manager.connected) continue;
    // An answer that comes too late still updates the record.
    const asking = askAndResend(session, record);
    const answer = await withTimeLimit(asking, timeLeft()).catch(() => "unknown");
    if (answer === "taken") return "accepted";
  }
  return readVerdict(session, record) ?? "unknown";
}

/** Null while the payment is undecided. A refresh can decide it at any time. */
export function readVerdict(
  session: BitcoinSession,
  record: PendingRecord,
): "accepted" | "failed" | "unknown" | null {
  if (!isOpen(session)) return "unknown";
  if (record.failedAt !== null) return "failed";
  const isClosed = !session.pending.includes(record);
  return isClosed || record.acceptedAt !== null ? "accepted" : null;
}
