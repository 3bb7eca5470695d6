// Requests to the stablecoin's swap server, which trades Zano assets for each other.
import { STABLECOIN_SITE_URL } from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { parseJsonExactIntegers } from "../../wallet-program/exact-json.js";
import { describeWrongDate } from "../../wrong-date.js";
import { asWords } from "../read-values.js";

/** The server wraps every answer in one. */
export interface Envelope {
  /** The server's own status, whatever the HTTP status was. */
  status?: unknown;
  message?: unknown;
  payload?: unknown;
}

const QD_API_BASE = `${STABLECOIN_SITE_URL}/api`;
const QD_HEADERS = { Accept: "application/json", "Content-Type": "application/json" };
const READ_TIMEOUT_MS = 30_000;
/** With a clock that is more than a day wrong, hardly any connection would be accepted as secure. */
const MAX_CLOCK_ERROR_MS = 24 * 3_600_000;

interface Payload {
  payload: unknown;
  /** How far this computer's clock is ahead of the server's, in milliseconds. */
  clockAheadMs: number;
}

/** If the server refuses, the error carries its `status`. */
export async function qdFetch(
  path: string,
  body?: object,
  { timeoutMs = READ_TIMEOUT_MS } = {},
): Promise<Payload> {
  const askedAt = performance.now();
  const response = await callSwapServer(path, body, timeoutMs).catch((error: Error) => {
    const late = `Q Dollar API timed out after ${timeoutMs / 1000}s`;
    throw swapServerError(isTimeout(error) ? late : unreachable(error), 0);
  });
  const clockAheadMs = readClockAhead(response.headers, performance.now() - askedAt);
  const envelope = readEnvelope(await response.text());
  if (envelope?.status === 200) return { payload: envelope.payload, clockAheadMs };
  throw refusalOf(envelope, response.status);
}

/**
 * Returns the smallest difference that explains the server's `Date`: it leaves out the fraction of the second, and was
 * written at any time since the request. 0 without a date that can be right.
 */
function readClockAhead(headers: Headers, tookMs: number): number {
  const sinceMs = Date.now() - Date.parse(headers.get("date") ?? "");
  if (!(Math.abs(sinceMs) < MAX_CLOCK_ERROR_MS)) return 0;
  return sinceMs < 0 ? sinceMs : Math.max(0, sinceMs - tookMs - 1000);
}

/** Resolves once the complete answer has arrived. */
export function callSwapServer(
  path: string,
  body: object | undefined,
  timeoutMs: number,
): Promise<Response> {
  const request: RequestInit = {
    headers: QD_HEADERS,
    // A signed swap may only go to this server.
    redirect: "manual",
    ...(body && { method: "POST", body: JSON.stringify(body) }),
  };
  return fetchWhole(QD_API_BASE + path, { timeoutMs }, request);
}

/** Null for anything that the server never sends, such as a gateway's error page. */
export function readEnvelope(text: string): Envelope | null {
  try {
    const value = parseJsonExactIntegers(text);
    return typeof value === "object" && !Array.isArray(value) ? value : null;
  } catch {
    return null;
  }
}

/** Uses the server's own message, if there is one. */
export function refusalOf(envelope: Envelope | null, httpStatus: number): Error {
  const { status, message } = envelope ?? {};
  return swapServerError(
    asWords(message) || `Q Dollar API error (HTTP ${httpStatus})`,
    typeof status === "number" ? status : httpStatus,
  );
}

/** `status` is 0 if the server's answer didn't settle the outcome. */
export function swapServerError(message: string, status: number): Error & { status: number } {
  return Object.assign(new Error(message), { status });
}

export const unreachable = (error: Error) =>
  describeWrongDate([error]) || `Q Dollar API unreachable: ${error.message}`;

export const isTimeout = (error: Error) => error.name === "TimeoutError";
