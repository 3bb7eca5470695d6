// Requests to the exchanges. The operator's proxy holds their keys; the application has none.
import { describeFetchFailure, fetchWhole } from "../../contract/fetch-whole.js";
import type { SwapFailure } from "../../contract/records/swap.js";
import { getProxyBase } from "../proxy-base.js";
import { parseJsonExactIntegers } from "../wallet-program/exact-json.js";
import { describeWrongDate } from "../wrong-date.js";
import { fmtAmount } from "./bridge/amounts.js";
import { asWords, num } from "./read-values.js";
import { describeRefusal, readLimit, readRefusal } from "./refusals.js";

const TIMEOUT_MS = 30_000;
const LIMIT_DECIMALS = 8;

export interface ProxyRequest {
  method?: "GET" | "POST";
  /** Entries without a value are left out. */
  query?: Record<string, string | undefined>;
  body?: object;
  /** The coin to send, in which exchanges state the limits of an amount. Without it, errors don't name them. */
  coin?: string;
  timeoutMs?: number;
  /** The maximum size of the answer; only a few need more than the default. */
  maxBytes?: number;
}

export type ProxyAnswer = Record<string, unknown>;

/** Carries what callers need besides the message. */
class ProxyError extends Error {
  readonly status?: number;
  readonly code?: string;
  readonly payload?: unknown;

  constructor(message: string, details: Pick<SwapFailure, "status" | "code" | "payload">) {
    super(message);
    Object.assign(this, details);
  }
}

/** Integers too large for a number are returned as strings: some exchanges use them as order ids. */
export async function askExchanges(path: string, request: ProxyRequest = {}): Promise<ProxyAnswer> {
  const { method = "GET", query = {}, body, coin, timeoutMs = TIMEOUT_MS, maxBytes } = request;
  const base = getProxyBase();
  if (!base) {
    const message = "External swap isn't configured yet.";
    throw new ProxyError(message, { code: "EXOLIX_KEY_MISSING" });
  }
  const url = new URL(base + path);
  for (const [name, value] of Object.entries(query)) if (value) url.searchParams.set(name, value);
  // Neither the query nor the body is logged: they contain the user's addresses and payments.
  console.info(`[exolix] ${method} ${path}`);

  const init: RequestInit = {
    method,
    headers: { Accept: "application/json", "Content-Type": "application/json" },
    body: body && JSON.stringify(body),
    // An order may only go to the operator, and a redirect leads to a captive portal's login page.
    redirect: "manual",
  };
  const response = await fetchWhole(url.href, { timeoutMs, maxBytes }, init).catch(
    (error: unknown) => {
      const hasTimedOut = (error as Error).name === "TimeoutError";
      const reason = hasTimedOut
        ? `timed out after ${timeoutMs / 1000}s on ${path}`
        : `unreachable: ${describeFetchFailure(error)}`;
      console.warn(`[exolix] network failure on ${path}:`, reason);
      throw new ProxyError(describeWrongDate([error]) || `Exolix API ${reason}`, { status: 0 });
    },
  );

  const answer = readRecord(await response.text());
  // A captive portal's login page has a success status, too.
  if (response.ok && answer) return answer;
  const fault = response.ok ? "gave no readable answer" : "error";
  const words = asWords(answer && explain(answer));
  console.warn(`[exolix] ${path} → HTTP ${response.status}:`, JSON.stringify(words));
  const refusal = readRefusal(words, response.status);
  const isAboutAmount = ["low", "high", "amount"].includes(refusal);
  const limits = coin && answer && isAboutAmount ? describeLimits(answer, words, coin) : "";
  const message = words
    ? describeRefusal(refusal) + limits
    : `Exolix API ${fault} (HTTP ${response.status})`;
  throw new ProxyError(message, { status: response.status, payload: answer });
}

function describeLimits(answer: ProxyAnswer, words: string, coin: string): string {
  const min = num(answer.minAmount) || readLimit(words, "min");
  const max = num(answer.maxAmount) || readLimit(words, "max");
  const least = min > 0 ? ` The minimum is ${fmtAmount(min, LIMIT_DECIMALS)} ${coin}.` : "";
  return least + (max > 0 ? ` The maximum is ${fmtAmount(max, LIMIT_DECIMALS)} ${coin}.` : "");
}

function readRecord(text: string): ProxyAnswer | null {
  try {
    const answer = parseJsonExactIntegers(text);
    const isRecord = typeof answer === "object" && answer !== null && !Array.isArray(answer);
    return isRecord ? (answer as ProxyAnswer) : null;
  } catch {
    return null;
  }
}

function explain({ error, message, violations }: ProxyAnswer): string {
  const sentence = [error, message].find((text) => typeof text === "string" && text.trim());
  if (sentence) return sentence as string;
  return Array.isArray(violations) ? violations.map(explainViolation).join("; ") : "";
}

function explainViolation(violation: unknown): string {
  const { message } = Object(violation) as { message?: unknown };
  return typeof message === "string" && message ? message : JSON.stringify(violation);
}
