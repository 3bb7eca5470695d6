// Requests to the exchange behind Direct Deposit. They go through the operator's proxy, which adds the key.
// That key could administer the operator's whole account, so the application never gets it.
import { describeFetchFailure, fetchWhole } from "../../../contract/fetch-whole.js";
import { getProxyBase } from "../../proxy-base.js";
import { parseJsonExactIntegers } from "../../wallet-program/exact-json.js";
import { asWords } from "../read-values.js";

type Reply = Record<string, unknown>;

const TIMEOUT_MS = 30_000;
const HEADERS = { Accept: "application/json", "Content-Type": "application/json" };

/** The partner's own words are only logged: pages would show them as the wallet's. */
const REFUSAL_TEXTS: Partial<Record<number, string>> = {
  502: "Direct Deposit service temporarily unavailable. Try again shortly.",
  503: "Direct Deposit is temporarily offline. Don't give out its addresses until it's back.",
};

export class PartnerError extends Error {
  constructor(
    message: string,
    /** As in `DirectDepositFailure`. */
    readonly status: number | null,
    readonly payload: unknown = null,
  ) {
    super(message);
  }
}

/** Returns an empty record for an empty reply. Every error is a `PartnerError`. */
export async function askPartner(
  path: string,
  request: { method?: "POST"; body?: object } = {},
): Promise<Reply> {
  const base = getProxyBase();
  if (!base) throw notConfigured(0);
  const { response, reply } = await fetchReply(base, path, request).catch((error: unknown) => {
    throw noAnswer(path, error);
  });
  if (!response.ok) throw refusal(path, response.status, reply);
  // A captive portal's login page has a success status, too.
  if (!reply) throw noAnswer(path, new Error("something else answered"));
  return reply;
}

export function notConfigured(status: 0 | null): PartnerError {
  return new PartnerError("Direct Deposit isn't configured yet.", status);
}

async function fetchReply(
  base: string,
  path: string,
  { method, body }: { method?: "POST"; body?: object },
): Promise<{ response: Response; reply: Reply | null }> {
  const response = await fetchWhole(
    base + path,
    { timeoutMs: TIMEOUT_MS },
    { method, headers: HEADERS, body: body && JSON.stringify(body), redirect: "manual" },
  );
  return { response, reply: parseReply(await response.text()) };
}

function parseReply(text: string): Reply | null {
  try {
    // A long account number that is rounded would be someone else's.
    return Object(text.trim() ? parseJsonExactIntegers(text) : {}) as Reply;
  } catch {
    return null;
  }
}

function noAnswer(path: string, error: unknown): PartnerError {
  const isTimeout = (error as Error).name === "TimeoutError";
  const message = isTimeout
    ? `Direct Deposit service timed out after ${TIMEOUT_MS / 1000}s on ${path}`
    : `Direct Deposit service unreachable: ${describeFetchFailure(error)}`;
  console.warn(`[zavarDd] ${path}: ${message}`);
  return new PartnerError(message, 0);
}

function refusal(path: string, status: number, reply: Reply | null): PartnerError {
  const words = asWords(reply?.error) || asWords(reply?.message);
  // The whole reply isn't logged: it may contain the user's addresses.
  console.warn(`[zavarDd] ${path}: HTTP ${status}:`, JSON.stringify(words));
  const message = REFUSAL_TEXTS[status] ?? `Direct Deposit error (HTTP ${status})`;
  return new PartnerError(message, status, reply);
}
