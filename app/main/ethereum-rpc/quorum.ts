// Any endpoint can be broken or lie, so anything that could make the user pay twice, or pay the wrong address, needs
// a second host that says the same.
import { gatherUntil } from "../gather-until.js";
import { hostOf } from "../host-of.js";
import type { RpcRequest } from "./client.js";
import { ASK_TIMEOUT_MS, type RpcManager } from "./manager.js";

export type Endpoints = Pick<RpcManager, "endpoints" | "awakeEndpoints" | "request" | "requestTo">;

export function hasOneHost({ endpoints }: Pick<Endpoints, "endpoints">): boolean {
  return new Set(endpoints.map(hostOf)).size === 1;
}

/**
 * Adds the spare endpoints if all others belong to one host, as the operator's paid ones do. An endpoint that the user
 * chose has no spares, so its word has to do.
 */
export function withSecondHost(manager: RpcManager): Endpoints {
  if (!hasOneHost(manager)) return manager;
  const endpoints = [...manager.endpoints, ...manager.spares];
  return {
    endpoints,
    awakeEndpoints: manager.pickAwake(endpoints),
    request: manager.request,
    requestTo: manager.requestTo.bind(manager),
  };
}

interface HostAnswers<Answer> {
  /** What two hosts agree on. */
  agreed?: Answer;
  /** One for each host that had answered by then. */
  answers: Answer[];
}

/**
 * Asks every endpoint, but waits only until two hosts say the same, unless a third one could know more. Throws if none
 * answers.
 */
export async function askHosts<Answer extends string | number>(
  manager: Endpoints,
  ask: (request: RpcRequest, url?: string) => Promise<Answer>,
  { waitsForAll = false } = {},
): Promise<HostAnswers<Answer>> {
  const askEndpoint = async (url: string) => {
    const request: RpcRequest = (method, params) =>
      manager.requestTo(url, method, params, { timeoutMs: ASK_TIMEOUT_MS });
    const answer = await ask(request, url).catch(() => null);
    return { host: hostOf(url), answer };
  };
  const gathered = await gatherUntil(
    manager.awakeEndpoints.map(askEndpoint),
    ({ host, answer }, all) =>
      !waitsForAll &&
      answer !== null &&
      all.some((other) => other.answer === answer && other.host !== host),
  );
  const byHost = new Map(
    gathered.flatMap(({ host, answer }) => (answer === null ? [] : [[host, answer] as const])),
  );
  // A slow endpoint is better than none, and its error says what is wrong.
  if (byHost.size === 0) return { answers: [await ask(manager.request)] };
  const answers = [...byHost.values()];
  return { answers, agreed: answers.find((answer, at) => answers.indexOf(answer) < at) };
}
