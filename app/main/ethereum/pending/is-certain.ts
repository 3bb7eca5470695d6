// Decides whether to believe a claim about a transaction. Any endpoint can be broken or lie, so a second host must say
// the same, or a lone one must keep saying so.
import { hostOf } from "../../host-of.js";
import type { PendingTx } from "../model.js";
import type { EthereumSession } from "../session.js";

/** How long a host must keep saying the same if the settings name no other. */
const ONLY_HOST_MS = 120_000;
/** The same if the others are silent. Endpoints that are gone for good must not block the account forever. */
const LAST_HOST_MS = 1_800_000;

interface Claim {
  record: PendingTx;
  claim: "confirmed" | "failed" | "missing" | "replaced";
  /** The hosts that say so. */
  by: ReadonlySet<string>;
  /** All hosts that answered, if some may have said something else. */
  answered?: ReadonlySet<string>;
  /** How long it must have been said, even if several hosts agree. */
  forMs?: number;
  isOneEnough?: boolean;
}

/** Must be called with every check of the transaction, also if no host says so any more, since it times the claims. */
export function isCertain(
  { stopwatch, manager }: EthereumSession,
  { record, claim, by, answered = by, forMs = 0, isOneEnough = false }: Claim,
): boolean {
  // Repeating a payment that was given up can give the same hash.
  const key = `${record.hash} ${record.createdAt} ${claim}`;
  if (by.size === 0 || (by.size === 1 && answered.size > 1)) {
    stopwatch.reset(key);
    return false;
  }
  const saidForMs = stopwatch.see(key);
  if (by.size > 1 || isOneEnough) return saidForMs >= forMs;
  const isOnlyHost = manager.endpoints.every((url) => by.has(hostOf(url)));
  return saidForMs >= Math.max(forMs, isOnlyHost ? ONLY_HOST_MS : LAST_HOST_MS);
}
