// Asks the operator's proxy for the transactions of an address. The proxy is a convenience: balances
// and payments work without it.
import { OPERATOR_PROXY_BASE } from "../../../contract/build-settings.js";
import { describeFetchFailure, fetchWhole } from "../../../contract/fetch-whole.js";
import { shortLine } from "../../node-refusals.js";
import { normalizeTokenTx } from "./rows.js";

const FETCH_TIMEOUT_MS = 15_000;
/** An old account can have thousands of transactions. */
const MAX_ANSWER_BYTES = 20_000_000;

export interface HistoryRequest {
  baseUrl?: string;
  address: string;
  chainId: number;
  timeoutMs?: number;
}

interface HistoryAnswer {
  /** Null if it couldn't be fetched. */
  ethTxs: readonly unknown[] | null;
  tokenTxs: readonly unknown[] | null;
  /** Why something is missing. */
  reason?: string;
  rateLimited?: true;
}

type RouteAnswer = { rows: readonly unknown[] } | { rows: null; reason: string; status?: number };

/** Never throws. */
export async function fetchHistory(request: HistoryRequest): Promise<HistoryAnswer> {
  try {
    const routes = await Promise.all([
      fetchRoute("/eth/txs", request),
      fetchRoute("/eth/token-txs", request),
    ]);
    const failures = routes.filter((route) => route.rows === null);
    return {
      ethTxs: routes[0].rows,
      tokenTxs: routes[1].rows,
      ...(failures[0] && { reason: failures[0].reason }),
      ...(failures.some(({ status }) => status === 429) && { rateLimited: true }),
    };
  } catch (error) {
    const isTimeout = (error as Error).name === "TimeoutError";
    const reason = isTimeout ? "history fetch timed out" : describeFetchFailure(error);
    return { ethTxs: null, tokenTxs: null, reason };
  }
}

/** Whether the address ever received a token. Throws if the indexer doesn't say. */
export async function hasReceivedTokens(request: HistoryRequest): Promise<boolean> {
  const answer = await fetchRoute("/eth/token-txs", request);
  if (!answer.rows) throw new Error(answer.reason);
  const { address } = request;
  const transfers = answer.rows.map((raw) => normalizeTokenTx(raw, { address, tipBlock: null }));
  return transfers.some((row) => row?.to === address.toLowerCase());
}

async function fetchRoute(
  route: string,
  { baseUrl = OPERATOR_PROXY_BASE, address, chainId, timeoutMs = FETCH_TIMEOUT_MS }: HistoryRequest,
): Promise<RouteAnswer> {
  const query = new URLSearchParams({ address, chainid: String(chainId) });
  const url = `${baseUrl.replace(/\/+$/, "")}${route}?${query}`;
  const response = await fetchWhole(url, { timeoutMs, maxBytes: MAX_ANSWER_BYTES });
  const { ok, status } = response;
  if (status === 404) return { rows: null, reason: "history-disabled" };
  if (status === 429) return { rows: null, reason: "rate-limited", status };
  if (!ok) return { rows: null, reason: `proxy answered HTTP ${status}` };
  try {
    return readEnvelope(await response.json());
  } catch {
    return { rows: null, reason: "malformed proxy response" };
  }
}

/** The indexer reports an account without transactions as an error. */
function readEnvelope(answer: unknown): RouteAnswer {
  const { status, message, result } = Object(answer) as Record<string, unknown>;
  const told = typeof message === "string" ? message : "";
  const isAnswered = String(status) === "1" || /no transactions found/i.test(told);
  if (isAnswered && Array.isArray(result)) return { rows: result };
  console.warn(`[ethereum] the indexer refused: ${shortLine(told || String(result))}`);
  return { rows: null, reason: "indexer error" };
}
