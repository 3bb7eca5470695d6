// Sends many requests at once over one connection, and fewer when the server has had enough. Requests that a
// lost connection left open wait for the next one: public servers cut off clients that ask too much, and
// starting over would lead to the same end.
import { isAnswered, isNotSent } from "../../request-errors.js";
import type { ElectrumRequests } from "../model.js";

/** Fills a line with a round trip of 50 ms, as far as public servers keep up. */
const MOST_UNDER_WAY = 150;
/** Servers get slower before they cut off a client, and a request that waits too long is lost. */
const SLOW_ANSWER_MS = 5_000;
const FEWEST_WHEN_SLOW = 4;
/** The pauses after refusals. A server that has answered nothing between them is useless. */
const RESTS_MS = [1_000, 2_000, 4_000, 8_000, 16_000];
/** How servers say that they get too many requests. */
const OVERLOAD = /excessive|busy|too many|rate.?limit|throttl|overload/i;

/** Requests that lead to further ones go first, so that all that is left at the end can run in parallel. */
const METHODS = [
  "blockchain.scripthash.subscribe",
  "blockchain.scripthash.get_history",
  "blockchain.transaction.get",
] as const;
type PacedMethod = (typeof METHODS)[number];

interface Question {
  method: PacedMethod;
  param: string;
  resolve: (answer: unknown) => void;
  reject: (error: unknown) => void;
}

export function createPacedRequests(connection: ElectrumRequests) {
  const waiting = new Map(METHODS.map((method) => [method, [] as Question[]]));
  let limit = MOST_UNDER_WAY;
  let underWay = 0;
  let restsInARow = 0;
  let isResting = false;
  let answers = 0;
  const isLost = () => connection.connected === false;

  function askNext(): void {
    while (!isResting && !isLost() && underWay < Math.floor(limit)) {
      const question = METHODS.map((method) => waiting.get(method)!)
        .find((questions) => questions.length > 0)
        ?.shift();
      if (!question) return;
      underWay++;
      void ask(question).finally(() => {
        underWay--;
        askNext();
      });
    }
  }

  async function ask(question: Question): Promise<void> {
    const { method, param, resolve, reject } = question;
    const askedAt = performance.now();
    const answersBefore = answers;
    try {
      resolve(await connection.request(method, [param]));
      answers++;
      restsInARow = 0;
      const isSlow = performance.now() - askedAt > SLOW_ANSWER_MS;
      if (!isSlow) limit = Math.min(MOST_UNDER_WAY, limit + 1 / limit);
      else if (limit > FEWEST_WHEN_SLOW) limit--;
    } catch (error) {
      const isRefused = isOverload(error);
      // A server that cut the line or fell silent may have had enough, too.
      if (isRefused || !(isAnswered(error) || isNotSent(error))) rest();
      // On a slow line an answer can come too late. A server that answered nothing else meanwhile is silent.
      const isLate = answers > answersBefore;
      const isUseless = isRefused && restsInARow > RESTS_MS.length;
      const isRepeated = isRefused ? !isUseless : !isAnswered(error) && (isLost() || isLate);
      if (isRepeated) waiting.get(method)!.unshift(question);
      else reject(error);
      if (isUseless) rejectWaiting(error);
    }
  }

  function rejectWaiting(error: unknown): void {
    for (const questions of waiting.values()) {
      for (const { reject } of questions.splice(0)) reject(error);
    }
  }

  /** One pause covers all requests that were refused together. */
  function rest(): void {
    if (isResting) return;
    isResting = true;
    limit = Math.max(1, limit / 2);
    const restMs = RESTS_MS[restsInARow++] ?? RESTS_MS.at(-1);
    setTimeout(() => {
      isResting = false;
      askNext();
    }, restMs).unref();
  }

  const request = (method: PacedMethod, param: string): Promise<unknown> =>
    new Promise((resolve, reject) => {
      waiting.get(method)!.push({ method, param, resolve, reject });
      askNext();
    });
  const forgetPace = (): void => {
    limit = MOST_UNDER_WAY;
    restsInARow = 0;
    isResting = false;
  };
  /** `goOn` is for a new connection, `forgetPace` for another server. */
  return Object.assign(request, { goOn: askNext, forgetPace });
}

/** Whether the server would answer later, or with fewer requests. */
function isOverload(error: unknown): boolean {
  return isAnswered(error) && OVERLOAD.test((error as Error).message);
}
