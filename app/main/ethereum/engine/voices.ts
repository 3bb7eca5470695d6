// Any endpoint can be broken or lie, so anything that could make the user pay twice, or pay the wrong
// address, needs a second one that says the same. Several URLs of one host count as one voice.
import type { RpcManager } from "../../ethereum-rpc/manager.js";
import { hostOf } from "../../host-of.js";
import type { EthereumSession } from "./session.js";

/** How long an endpoint must keep saying the same if it is the only one in the settings. */
const ONLY_VOICE_MS = 120_000;
/** The same if the others are silent. Endpoints that are gone for good must not block the account forever. */
const LAST_VOICE_MS = 1_800_000;
/** After a longer gap, as when the machine slept, the time starts over. */
const CLAIM_GAP_MS = 300_000;

/** Null for an endpoint that is behind the others, since it may just not know yet. */
export function voiceOf(manager: RpcManager, url: string): string | null {
  return manager.isBehind(url) ? null : hostOf(url);
}

interface Claim {
  hash: string;
  claim: "confirmed" | "failed" | "missing" | "replaced";
  /** The hosts that say so. */
  by: ReadonlySet<string>;
  /** All hosts that answered, if some may have said something else. */
  answered?: ReadonlySet<string>;
}

/**
 * Whether a claim about a transaction may be believed. Must be called with every look, since it times the
 * claims that only one host makes.
 */
export function isCertain(
  { loneClaims, manager, now }: EthereumSession,
  { hash, claim, by, answered = by }: Claim,
): boolean {
  const key = `${hash} ${claim}`;
  if (by.size !== 1 || answered.size > 1) {
    loneClaims.delete(key);
    return by.size > 1;
  }
  const [voice] = by;
  const isOnlyOne = manager.endpoints.every((url) => hostOf(url) === voice);
  const seenAt = now();
  const known = loneClaims.get(key);
  const goesOn = known !== undefined && Math.abs(seenAt - known.seenAt) <= CLAIM_GAP_MS;
  const since = goesOn ? known.since : seenAt;
  loneClaims.set(key, { since, seenAt });
  return seenAt - since >= (isOnlyOne ? ONLY_VOICE_MS : LAST_VOICE_MS);
}
