import { createCachedAnswer } from "../../cached-answer.js";
import { ProviderError } from "../../provider.js";
import { asRecord, isRecord } from "../../read-values.js";
import { type AskBridge, isSuccess, wordsOf } from "../transport.js";

const APP_DATA_TTL_MS = 5 * 60_000;
const APP_DATA_TIMEOUT_MS = 30_000;
/** The answer also contains the operator's list of open transfers. */
const MAX_APP_DATA_BYTES = 16_000_000;

/** The contracts and the key that a deposit on Ethereum is built with. Throws if they can't be loaded. */
export function createApplicationData(
  ask: AskBridge,
  now?: () => number,
): () => Promise<Record<string, unknown>> {
  const data = createCachedAnswer(async () => {
    const limits = { timeoutMs: APP_DATA_TIMEOUT_MS, maxBytes: MAX_APP_DATA_BYTES };
    const { status, json } = await ask("/application-data", limits);
    const { payload } = asRecord(json);
    if (isSuccess(status) && isRecord(payload)) {
      return { value: withoutTransfers(payload), lifeMs: APP_DATA_TTL_MS };
    }
    console.warn("[bridge] no application data:", JSON.stringify(wordsOf(json)));
    throw new ProviderError(
      "The bridge is unavailable right now.",
      isSuccess(status) ? 502 : status,
    );
  }, now);
  return () => data.get();
}

function withoutTransfers(payload: Record<string, unknown>): Record<string, unknown> {
  const data = { ...payload };
  delete data.pendingTransfers;
  return data;
}
