// Sends a signed swap to the server, which also signs it and broadcasts it at once: the one request that can't
// be taken back.
import { markSendOutcomeUnknown } from "../../../contract/error-marks.js";
import type { SwapAcceptance } from "../../../contract/records/ionic-swap.js";
import { replyWasLost } from "../../wallet-program/send-outcome.js";
import { asWords } from "../read-values.js";
import {
  callSwapServer,
  type Envelope,
  isTimeout,
  readEnvelope,
  refusalOf,
  swapServerError,
  unreachable,
} from "./server.js";

const QD_ACCEPT_TIMEOUT_MS = 120_000;
/** The server refused the proposal and has signed nothing. */
const QD_ACCEPT_REFUSED: readonly unknown[] = [400, 403, 404, 510];
/** The price has moved or the offer has expired, and the server noticed before it signed. */
const QD_ACCEPT_TURNED_DOWN = /\b(drift|expired)\b/i;
/** A gateway answers for a server that may already have the proposal. */
const QD_GATEWAY_STATUSES: readonly number[] = [502, 503, 504];

/**
 * Returns what the server gives as the transaction's id. An error is marked if the swap may have gone through;
 * any other error means that nothing was carried out.
 */
export async function qdAcceptSwapOffer(
  { id, rawProposalHex }: SwapAcceptance,
  { timeoutMs = QD_ACCEPT_TIMEOUT_MS } = {},
): Promise<unknown> {
  const body = { id, rawProposalHex };
  const response = await callSwapServer("/accept-swap-offer", body, timeoutMs).catch(
    (error: Error) => {
      throw withoutAnswer(error, timeoutMs);
    },
  );
  const envelope = readEnvelope(await response.text());
  const http = `HTTP ${response.status}`;
  if (typeof envelope?.status !== "number") {
    throw swapOutcomeUnknown(`The swap server's answer could not be read (${http}).`);
  }
  if (!QD_GATEWAY_STATUSES.includes(response.status)) {
    if (envelope.status === 200) return envelope.payload;
    if (isTurnedDown(envelope)) throw refusalOf(envelope, response.status);
  }
  console.warn("[ionic] no clear answer to a proposal:", JSON.stringify(asWords(envelope.message)));
  throw swapOutcomeUnknown(
    `The swap server did not say what became of the proposal (${http}, status ${envelope.status}).`,
  );
}

function withoutAnswer(error: Error, timeoutMs: number): Error {
  if (isTimeout(error)) {
    return swapOutcomeUnknown(`The swap server did not answer within ${timeoutMs / 1000}s.`);
  }
  if (!replyWasLost(error)) return swapServerError(unreachable(error), 0);
  const detail = detailOf(error);
  return swapOutcomeUnknown(
    `The connection to the swap server was lost before it answered${detail && ` (${detail})`}.`,
  );
}

function detailOf(error: Error & { code?: unknown }): string {
  const cause = error.cause as { code?: unknown } | undefined;
  const code = [cause?.code, error.code].find((code) => typeof code === "string");
  return code ?? (error.message === "fetch failed" ? "" : error.message);
}

function isTurnedDown({ status, message }: Envelope): boolean {
  if (QD_ACCEPT_REFUSED.includes(status)) return true;
  // With any other message, an attempt may have failed half-way.
  return status === 500 && QD_ACCEPT_TURNED_DOWN.test(asWords(message));
}

const swapOutcomeUnknown = (message: string) => swapServerError(markSendOutcomeUnknown(message), 0);
