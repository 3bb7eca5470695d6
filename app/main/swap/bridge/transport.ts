// Requests to the stablecoin's bridge, which is contacted directly and needs no key.
import { STABLECOIN_SITE_URL } from "../../../contract/build-settings.js";
import { describeFetchFailure, fetchWhole } from "../../../contract/fetch-whole.js";
import { parseJsonExactIntegers } from "../../wallet-program/exact-json.js";
import { ProviderError } from "../provider.js";
import { asRecord, asWords } from "../read-values.js";
import { describeRefusal, readRefusal } from "../refusals.js";

const BASE = `${STABLECOIN_SITE_URL}/api/qusd-swap`;
const DEFAULT_TIMEOUT_MS = 20_000;

export interface BridgeRequest {
  /** Makes the request a POST. */
  body?: object;
  timeoutMs?: number;
  /** The maximum size of the answer. */
  maxBytes?: number;
}

export interface BridgeAnswer {
  status: number;
  /** Null if the body isn't JSON. Integers too large for a number are strings. */
  json: unknown;
}

/** Rejects only if no complete answer arrived. The path begins with a slash. */
export type AskBridge = (path: string, request?: BridgeRequest) => Promise<BridgeAnswer>;

export function createBridgeTransport({ fetchImpl }: { fetchImpl?: typeof fetch } = {}): AskBridge {
  return async function ask(path, { body, maxBytes, timeoutMs = DEFAULT_TIMEOUT_MS } = {}) {
    const request: RequestInit = {
      method: body ? "POST" : "GET",
      headers: { Accept: "application/json", "Content-Type": "application/json" },
      body: body && JSON.stringify(body),
      // A captive portal redirects every request to its login page.
      redirect: "manual",
    };
    const response = await fetchWhole(
      BASE + path,
      { timeoutMs, maxBytes, fetchImpl },
      request,
    ).catch((error: unknown) => {
      throw transportError(error, timeoutMs);
    });
    return { status: response.status, json: parse(await response.text()) };
  };
}

/** Returns the bridge's answer, or `{}` if that isn't a record. Throws if it refused. */
export function envelopePayload(answer: BridgeAnswer, routeName: string): Record<string, unknown> {
  const { status, json } = answer;
  if (isSuccess(status)) return asRecord(json);
  throw new ProviderError(refusalMessage(answer, routeName), status, json);
}

export function refusalMessage({ status, json }: BridgeAnswer, routeName: string): string {
  const words = wordsOf(json);
  if (!words) return `DazodadOrozur HTTP ${status} on ${routeName}`;
  console.warn(`[bridge] ${routeName} → HTTP ${status}:`, JSON.stringify(words));
  return describeRefusal(readRefusal(words, status));
}

/** The bridge's own reason for a refusal. Pages never show it. */
export const wordsOf = (json: unknown) => asWords(asRecord(json).message);

export function isSuccess(status: number): boolean {
  return status >= 200 && status <= 299;
}

function parse(text: string): unknown {
  try {
    return parseJsonExactIntegers(text);
  } catch {
    return null;
  }
}

/** A code such as ENOTFOUND is useful. Other messages may quote whatever answered in the bridge's place. */
function transportError(error: unknown, timeoutMs: number): Error {
  if (!(error instanceof Error)) return new Error(String(error));
  if (error.name === "TimeoutError") return new Error(`timeout after ${timeoutMs}ms`);
  return new Error(`DazodadOrozur is unreachable: ${describeFetchFailure(error)}`, {
    cause: error,
  });
}
