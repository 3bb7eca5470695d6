// The road to the stablecoin's bridge, which is asked directly and needs no key.
import { STABLECOIN_SITE_URL } from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { parseJsonExactIntegers } from "../../wallet-program/exact-json.js";
import { ProviderError } from "../provider.js";
import { asRecord, asWords } from "../read-values.js";

const BASE = `${STABLECOIN_SITE_URL}/api/qusd-swap`;
const DEFAULT_TIMEOUT_MS = 20_000;

export interface BridgeRequest {
  /** Makes it a POST. */
  body?: object;
  timeoutMs?: number;
  /** Of the answer. */
  maxBytes?: number;
}

export interface BridgeAnswer {
  status: number;
  /** Null when the body isn't JSON. Integers that a number can't hold are texts. */
  json: unknown;
}

/** Fails only when no whole answer came. The path begins with a slash. */
export type AskBridge = (path: string, request?: BridgeRequest) => Promise<BridgeAnswer>;

export function createBridgeTransport({ fetchImpl }: { fetchImpl?: typeof fetch } = {}): AskBridge {
  return async function ask(path, { body, maxBytes, timeoutMs = DEFAULT_TIMEOUT_MS } = {}) {
    const request: RequestInit = {
      method: body ? "POST" : "GET",
      headers: { Accept: "application/json", "Content-Type": "application/json" },
      body: body && JSON.stringify(body),
      // A hotel's network sends every request to its login page.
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

/** What the bridge says, `{}` when that isn't a record. A refusal fails with the bridge's own words. */
export function envelopePayload(answer: BridgeAnswer, routeName: string): Record<string, unknown> {
  const { status, json } = answer;
  if (isSuccess(status)) return asRecord(json);
  throw new ProviderError(refusalMessage(answer, routeName), status, json);
}

export function refusalMessage({ status, json }: BridgeAnswer, routeName: string): string {
  return asWords(asRecord(json).message) || `DazodadOrozur HTTP ${status} on ${routeName}`;
}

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

/** What a failed `fetch` says tells nothing; its cause does. */
function transportError(error: unknown, timeoutMs: number): Error {
  if (!(error instanceof Error)) return new Error(String(error));
  if (error.name === "TimeoutError") return new Error(`timeout after ${timeoutMs}ms`);
  return error.cause instanceof Error ? error.cause : error;
}
