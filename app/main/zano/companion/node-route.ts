// Calls that a Zano node answers. The extension repeats them often, so the answers are cached.
import { createHash } from "node:crypto";
import { askNodes, describeNodeFailure, type NodeAnswer } from "../ask-nodes.js";
import { type Answer, forward, JSON_TYPE, refuse } from "./answer.js";

const ALIAS_CACHE_TTL_MS = 60_000;
const ASSET_INFO_CACHE_TTL_MS = 600_000;
const CACHE_MAX_ENTRIES = 200;
/** Enough for the hundreds of aliases that an address may have, and small enough to cache. */
const DAEMON_LIMITS = { timeoutMs: 6_000, maxBytes: 200_000 };

/** How long the answer to each of these calls is cached. */
const DAEMON_METHODS = new Map([
  ["get_asset_info", ASSET_INFO_CACHE_TTL_MS],
  ["get_alias_details", ALIAS_CACHE_TTL_MS],
  ["get_alias_by_address", ALIAS_CACHE_TTL_MS],
]);

export const isNodeMethod = (method: string): boolean => DAEMON_METHODS.has(method);

export function createNodeRoute() {
  const cache = new Map<string, { answer: Answer; expiresAt: number }>();

  function keep(key: string, answer: Answer, lifeMs: number): void {
    const [oldest] = cache.keys();
    if (oldest !== undefined && cache.size >= CACHE_MAX_ENTRIES) cache.delete(oldest);
    cache.set(key, { answer, expiresAt: Date.now() + lifeMs });
  }

  return async function askChain(method: string, body: Buffer<ArrayBuffer>): Promise<Answer> {
    const key = createHash("sha256").update(body).digest("hex");
    const known = cache.get(key);
    if (known && Date.now() < known.expiresAt) return known.answer;
    cache.delete(key);

    const answer = await askNodes((node) => forwardTo(node, body));
    if ("error" in answer) return refuse(502, -32000, `Daemon unreachable: ${answer.error}`);
    keep(key, answer.value, DAEMON_METHODS.get(method)!);
    return answer.value;
  };
}

async function forwardTo(node: string, body: Buffer<ArrayBuffer>): Promise<NodeAnswer<Answer>> {
  try {
    const headers = { "Content-Type": JSON_TYPE };
    const answer = await forward(`http://${node}/json_rpc`, body, headers, DAEMON_LIMITS);
    const isOk = answer.status >= 200 && answer.status < 300;
    return isOk ? { value: answer } : { error: `Daemon HTTP ${answer.status}` };
  } catch (error) {
    return { error: describeNodeFailure(error) };
  }
}
