// Any endpoint can be broken or lie, so anything that could make the user pay twice, or pay the wrong
// address, needs a second one that says the same. Several URLs of one host count as one voice.
import { redactEndpoint } from "../../redact-endpoint.js";
import type { RpcRequest } from "../model.js";
import type { RpcManager } from "../rpc/manager.js";
import { ASK_TIMEOUT_MS } from "./broadcast.js";
import { gatherUntil } from "./gather-until.js";
import type { EthereumSession } from "./session.js";

type Endpoints = Pick<RpcManager, "endpoints" | "isBehind" | "request" | "requestTo">;

/** How long an endpoint must keep saying the same if it is the only one in the settings. */
const ONLY_VOICE_MS = 120_000;
/** The same if the others are silent. Endpoints that are gone for good must not block the account forever. */
const LAST_VOICE_MS = 1_800_000;
/** After a longer gap, as when the machine slept, the time starts over. */
const CLAIM_GAP_MS = 300_000;

/** Null for an endpoint that is behind the others, since it may just not know yet. */
export function voiceOf(manager: Endpoints, url: string): string | null {
  return manager.isBehind(url) ? null : redactEndpoint(url);
}

export function hasOneHost({ endpoints }: Endpoints): boolean {
  return new Set(endpoints.map(redactEndpoint)).size === 1;
}

interface Answers<Answer> {
  /** What two hosts agree on. */
  agreed?: Answer;
  /** One for each host that had answered by then. */
  answers: Answer[];
}

/** Asks every endpoint, but waits only until two hosts say the same. Throws if none answers. */
export async function askVoices<Answer extends string | number>(
  manager: Endpoints,
  ask: (request: RpcRequest) => Promise<Answer>,
): Promise<Answers<Answer>> {
  const askEndpoint = async (url: string) => {
    const request: RpcRequest = (method, params) =>
      manager.requestTo(url, method, params, { timeoutMs: ASK_TIMEOUT_MS });
    const answer = await ask(request).catch(() => null);
    return { voice: redactEndpoint(url), answer };
  };
  const gathered = await gatherUntil(
    manager.endpoints.filter((url) => !manager.isBehind(url)).map(askEndpoint),
    ({ voice, answer }, all) =>
      answer !== null && all.some((other) => other.answer === answer && other.voice !== voice),
  );
  const byVoice = new Map(
    gathered.flatMap(({ voice, answer }) => (answer === null ? [] : [[voice, answer] as const])),
  );
  // A slow endpoint is better than none, and its error says what is wrong.
  if (byVoice.size === 0) return { answers: [await ask(manager.request)] };
  const answers = [...byVoice.values()];
  return { answers, agreed: answers.find((answer, at) => answers.indexOf(answer) < at) };
}

interface Claim {
  hash: string;
  claim: "confirmed" | "failed" | "missing" | "replaced";
  /** The hosts that say so. */
  by: ReadonlySet<string>;
  /** All hosts that answered, if some may have said something else. */
  answered?: ReadonlySet<string>;
}

/**
 * Whether a claim about a transaction may be believed. Must be called with every look, since it times the
 * claims that only one host makes.
 */
export function isCertain(
  { loneClaims, manager, now }: EthereumSession,
  { hash, claim, by, answered = by }: Claim,
): boolean {
  const key = `${hash} ${claim}`;
  if (by.size !== 1 || answered.size > 1) {
    loneClaims.delete(key);
    return by.size > 1;
  }
  const [voice] = by;
  const isOnlyOne = manager.endpoints.every((url) => redactEndpoint(url) === voice);
  const seenAt = now();
  const known = loneClaims.get(key);
  const goesOn = known !== undefined && Math.abs(seenAt - known.seenAt) <= CLAIM_GAP_MS;
  const since = goesOn ? known.since : seenAt;
  loneClaims.set(key, { since, seenAt });
  return seenAt - since >= (isOnlyOne ? ONLY_VOICE_MS : LAST_VOICE_MS);
}
