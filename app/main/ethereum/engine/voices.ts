// Any endpoint can be broken or lie, so what could make the user pay twice, or pay the wrong address, needs a
// second one that says the same. Several addresses of one host are one voice.
import { redactEndpoint } from "../../redact-endpoint.js";
import type { RpcRequest } from "../model.js";
import type { RpcManager } from "../rpc/manager.js";
import { ASK_TIMEOUT_MS } from "./broadcast.js";
import { gatherUntil } from "./gather-until.js";
import type { EthereumSession } from "./session.js";

type Endpoints = Pick<RpcManager, "endpoints" | "isBehind" | "request" | "requestTo">;

/** For how long the only endpoint of the settings must say the same. */
const ONLY_VOICE_MS = 120_000;
/** The same where others are silent. Those that are gone for good must not hold up the account for ever. */
const LAST_VOICE_MS = 1_800_000;
/** After a longer gap, as when the machine slept, the time begins anew. */
const CLAIM_GAP_MS = 300_000;

/** Null for an endpoint that is behind the others: it may just not know yet. */
export function voiceOf(manager: Endpoints, url: string): string | null {
  return manager.isBehind(url) ? null : redactEndpoint(url);
}

export function hasOneHost({ endpoints }: Endpoints): boolean {
  return new Set(endpoints.map(redactEndpoint)).size === 1;
}

interface Answers<Answer> {
  /** What two hosts say. */
  agreed?: Answer;
  /** One for each host that had answered by then. */
  answers: Answer[];
}

/** Asks every endpoint, and waits for no more than two hosts that say the same. Throws when none answers. */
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
  // A slow endpoint is better than none, and its error tells what is wrong.
  if (byVoice.size === 0) return { answers: [await ask(manager.request)] };
  const answers = [...byVoice.values()];
  return { answers, agreed: answers.find((answer, at) => answers.indexOf(answer) < at) };
}

interface Claim {
  hash: string;
  claim: "confirmed" | "failed" | "missing" | "replaced";
  /** The hosts that say so. */
  by: ReadonlySet<string>;
  /** All that said anything, where others may have said something else. */
  answered?: ReadonlySet<string>;
}

/** Whether a claim about a transaction may be believed. To be asked with every look at it. */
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
