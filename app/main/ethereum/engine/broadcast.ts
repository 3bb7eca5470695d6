// Broadcasts signed transactions, and asks endpoints whether they have them. Each endpoint is asked
// separately, so that every answer can be put down to one. An endpoint that accepts the bytes, or says that it
// knows them, proves nothing: some do so for what they have refused. Only the transaction itself, shown by an
// endpoint that is up to date, is proof.
import { gatherUntil } from "../../ethereum-rpc/gather-until.js";
import { offlineError } from "../../ethereum-rpc/offline-error.js";
import { ASK_TIMEOUT_MS } from "../../ethereum-rpc/quorum.js";
import { hostOf } from "../../host-of.js";
import { answeredUnclearly, refusalKind, sendOutcome } from "../broadcast-verdict.js";
import type { PendingTx } from "../model.js";
import { endpointKey, isDeadline, sameHash } from "./pending-record.js";
import { type EthereumSession, isOpen } from "./session.js";

/** The pauses between attempts while the user waits for the outcome of a payment. */
const RETRY_DELAYS_MS = [1_000, 2_000, 4_000];
/** Counted from the signing. */
const RESTORE_FOR_MS = 24 * 3_600_000;

export type BroadcastVerdict =
  /** An endpoint has shown the transaction. */
  | { kind: "sent" }
  /** No endpoint can have the bytes. */
  | { kind: "refused"; error: Error; refusal?: Error }
  | { kind: "unconfirmed"; refusal?: Error };

type SignedBytes = Readonly<{ hash: string; rawTransaction: string }>;

/** The first broadcast. Never throws. */
export async function broadcastRecorded(
  session: EthereumSession,
  record: PendingTx & { rawTransaction: string },
): Promise<BroadcastVerdict> {
  // A copy, since the record drops its bytes as soon as anything else settles it.
  const bytes: SignedBytes = { hash: record.hash, rawTransaction: record.rawTransaction };
  const isShown = async () => (await lookUp(session, bytes.hash)).has;

  const first = await submitInTurn(session, bytes);
  noteHanded(record, first.handed);
  if (first.handed.length === 0) {
    if (!first.refusal) return { kind: "refused", error: offlineError(first.unreached) };
    if (await isShown()) return { kind: "sent" };
    return { kind: "refused", error: first.refusal, refusal: first.refusal };
  }

  // An endpoint may have it without saying so, and then another one's refusal isn't final.
  let { refusal } = first;
  if (await isShown()) return { kind: "sent" };
  for (const delayMs of RETRY_DELAYS_MS) {
    if (!isOpen(session)) break;
    await session.sleep(delayMs);
    if (!isOpen(session)) break;
    const again = await submitToAll(session, bytes.rawTransaction);
    noteHanded(record, again.handed);
    refusal = again.refusal ?? refusal;
    if (await isShown()) return { kind: "sent" };
  }
  return { kind: "unconfirmed", ...(refusal && { refusal }) };
}

interface Submission {
  /** The endpoints that may have it now. */
  handed: string[];
  /** A verdict on the transaction itself takes precedence over a refusal by one node's settings. */
  refusal?: Error;
}

/** Goes from endpoint to endpoint until one takes the bytes, or two refuse them as every other would. */
async function submitInTurn(
  { manager }: EthereumSession,
  { hash, rawTransaction }: SignedBytes,
): Promise<Submission & { unreached?: Error }> {
  const result: Submission & { unreached?: Error } = { handed: [] };
  const refusing = new Set<string>();
  for (const url of manager.endpointsInOrder) {
    try {
      const answer = await manager.requestTo(url, "eth_sendRawTransaction", [rawTransaction]);
      if (!sameHash(hash, answer)) {
        console.warn(
          `[eth] broadcast hash mismatch: built ${hash}, node said ${JSON.stringify(answer)}`,
        );
      }
      result.handed.push(url);
      return result;
    } catch (caught) {
      const error = caught as Error;
      switch (sendOutcome(error)) {
        case "known":
          result.handed.push(url);
          return result;
        case "lost":
          result.handed.push(url);
          break;
        case "unsent":
          result.unreached = error;
          break;
        case "rejected":
          if (refusalKind(error) === "verdict") refusing.add(hostOf(url));
          else if (refusing.size > 0) break;
          result.refusal = error;
          if (refusing.size > 1) return result;
      }
    }
  }
  return result;
}

interface Claims {
  /** An endpoint says that it has accepted the bytes, or that it knows them. */
  isClaimed: boolean;
  /** An endpoint answered with an error that decides nothing. */
  isUnclear: boolean;
}

/** Sending the same bytes again is safe, since they can only pay once. */
export async function submitToAll(
  { manager }: EthereumSession,
  rawTransaction: string,
): Promise<Submission & Claims> {
  const answers = await Promise.all(
    manager.awakeEndpoints.map(async (url) => {
      try {
        await manager.requestTo(url, "eth_sendRawTransaction", [rawTransaction], {
          timeoutMs: ASK_TIMEOUT_MS,
        });
        return { url, outcome: "known" as const };
      } catch (error) {
        return { url, outcome: sendOutcome(error), error: error as Error };
      }
    }),
  );
  // An endpoint that is behind judges by stale nonces and balances, and may be cut off from the network.
  const counted = answers.filter(({ url }) => !manager.isBehind(url));
  const refusals = counted.flatMap(({ outcome, error }) =>
    outcome === "rejected" && error ? [error] : [],
  );
  const refusal = refusals.find((error) => refusalKind(error) === "verdict") ?? refusals[0];
  return {
    handed: answers
      .filter(({ outcome }) => outcome === "known" || outcome === "lost")
      .map(({ url }) => url),
    ...(refusal && { refusal }),
    isClaimed: counted.some(({ outcome }) => outcome === "known"),
    isUnclear: counted.some(({ error }) => error && answeredUnclearly(error)),
  };
}

interface Sighting {
  /** An endpoint that is up to date has it, in its pool or in a block. */
  has: boolean;
  /** The keys of the endpoints that say they don't have it. Empty if only endpoints that are behind say so. */
  denying: ReadonlySet<string>;
}

/** Asks every endpoint, but returns as soon as one has it. */
export async function lookUp({ manager }: EthereumSession, hash: string): Promise<Sighting> {
  const isShown = ({ url, answer }: { url: string; answer: unknown }) =>
    isTransaction(answer, hash) && !manager.isBehind(url);
  const answers = await gatherUntil(
    manager.awakeEndpoints.map(async (url) => {
      const options = { timeoutMs: ASK_TIMEOUT_MS };
      const answer = await manager
        .requestTo(url, "eth_getTransactionByHash", [hash], options)
        .catch(() => undefined);
      return { url, answer };
    }),
    isShown,
  );
  const denying = answers.filter(({ answer }) => answer === null).map(({ url }) => url);
  const isDenied = denying.some((url) => !manager.isBehind(url));
  return {
    has: answers.some(isShown),
    denying: new Set(isDenied ? denying.map(endpointKey) : []),
  };
}

export function isTransaction(answer: unknown, hash: string): boolean {
  return sameHash(hash, (answer as { hash?: unknown } | null | undefined)?.hash);
}

/** Returns whether the record changed. */
export function noteHanded(record: PendingTx, urls: readonly string[]): boolean {
  const known = record.handedTo;
  const keys = [...new Set([...(known ?? []), ...urls.map(endpointKey)])];
  if (known?.length === keys.length) return false;
  record.handedTo = keys;
  return true;
}

/** The keys of the endpoints that may have the bytes. */
export function handedKeys(session: EthereumSession, record: PendingTx): string[] {
  const noted = record.handedTo;
  if (noted && !session.handedAnywhere.has(record.hash)) return noted;
  return [...new Set([...(noted ?? []), ...session.manager.endpoints.map(endpointKey)])];
}

/**
 * Whether a transaction that the network has dropped may be sent again. An old payment may have been made in
 * another way by now, and a call would fail after its deadline.
 */
export function mayRestore({ createdAt, validUntil }: PendingTx, now: number): boolean {
  return now - createdAt <= RESTORE_FOR_MS && (!isDeadline(validUntil) || now <= validUntil);
}
