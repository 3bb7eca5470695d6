// Hands signed transactions to the endpoints. One that accepts the bytes, or says that it knows them, proves nothing:
// some do so for what they have refused. Only the transaction itself, shown by an endpoint that is up to date, is proof.
import { RpcError } from "../../ethereum-rpc/client.js";
import { ASK_TIMEOUT_MS } from "../../ethereum-rpc/manager.js";
import { hostOf } from "../../host-of.js";
import { isSameHex } from "../same-hex.js";
import type { EthereumSession } from "../session.js";
import { hasAnswered, refusalKind, sendOutcome } from "./broadcast-verdict.js";

type SignedBytes = Readonly<{ hash: string; rawTransaction: string }>;

export interface Submission {
  /** The URLs of the endpoints that may have it now. */
  handed: string[];
  /** An endpoint says that it has it. */
  isClaimed?: boolean;
  /** A verdict on the transaction itself takes precedence over a refusal by one node's settings. */
  refusal?: RpcError;
  /** Why some endpoints never got it. */
  unreached: Error[];
  /** An endpoint was asked, and answered. */
  isAnswered?: true;
}

/** Goes from endpoint to endpoint until one takes the bytes, or two refuse them as every other would. */
export async function broadcastInTurn(
  session: EthereumSession,
  bytes: SignedBytes,
): Promise<Submission> {
  const result: Submission = { handed: [], unreached: [] };
  const refusing = new Set<string>();
  for (const url of session.manager.endpointsInOrder) {
    const error = await submit(session, bytes, url, result);
    if (refusalKind(error) === "verdict") refusing.add(hostOf(url));
    if (result.isClaimed || refusing.size > 1) break;
  }
  return result;
}

/** Sending the same bytes again is safe, since they can only pay once. */
export async function broadcastToAll(
  session: EthereumSession,
  bytes: SignedBytes,
): Promise<Submission> {
  const result: Submission = { handed: [], unreached: [] };
  const urls = session.manager.awakeEndpoints;
  await Promise.all(urls.map((url) => submit(session, bytes, url, result, ASK_TIMEOUT_MS)));
  return result;
}

/** Adds the endpoint's answer to the result, and returns its error. */
async function submit(
  { manager }: EthereumSession,
  { hash, rawTransaction }: SignedBytes,
  url: string,
  result: Submission,
  timeoutMs?: number,
): Promise<Error | undefined> {
  let error: Error | undefined;
  try {
    const params = [rawTransaction];
    const answer = await manager.requestTo(url, "eth_sendRawTransaction", params, { timeoutMs });
    if (!isSameHex(hash, answer)) {
      const said = JSON.stringify(answer);
      console.warn(`[eth] broadcast hash mismatch: built ${hash}, node said ${said}`);
    }
  } catch (caught) {
    error = caught as Error;
  }
  if (!error || hasAnswered(error)) result.isAnswered = true;
  const outcome = error ? sendOutcome(error) : "known";
  if (outcome === "known") result.isClaimed = true;
  if (outcome === "known" || outcome === "lost") result.handed.push(url);
  if (error && outcome === "unsent") result.unreached.push(error);
  if (error instanceof RpcError && outcome === "rejected") {
    const isVerdict = refusalKind(error) === "verdict";
    if (isVerdict || refusalKind(result.refusal) !== "verdict") result.refusal = error;
  }
  return error;
}
