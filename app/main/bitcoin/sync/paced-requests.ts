// Sends many requests at once over one connection, and fewer when the server has had enough. Requests that a
// lost connection left open wait for the next one: public servers cut off clients that ask too much, and
// starting over would lead to the same end.
import { isAnswered, isNotSent } from "../../request-errors.js";
import type { ElectrumRequests } from "../model.js";
import { isTooLongHistory } from "./answers.js";

interface Pace {
  /** How many requests may be under way. */
  most: number;
  /** Servers get slower before they cut off a client, and a request that waits too long is lost. */
  slowAnswerMs: number;
  fewestWhenSlow: number;
}

/** Fills a line with a round trip of 50 ms, as far as public servers keep up. */
const HURRIED: Pace = { most: 150, slowAnswerMs: 5_000, fewestWhenSlow: 4 };
/**
 * Keeps the queue at the server short, so that a payment or an income doesn't wait behind hundreds of requests.
 * ElectrumX works on ten at a time, and holds small answers back until about 25 are ready or a second has passed.
 */
const CALM: Pace = { most: 30, slowAnswerMs: 1_500, fewestWhenSlow: 10 };
/** The pauses after refusals. A server that has answered nothing between them is useless. */
const RESTS_MS = [1_000, 2_000, 4_000, 8_000, 16_000];
/** How servers say that they get too many requests. */
const OVERLOAD = /excessive|busy|too many|rate.?limit|throttl|overload/i;

/**
 * Requests that lead to further ones go first, so that all that is left at the end can run in parallel. In calm
 * times it is the other way round, so that news is complete before the next address is asked about.
 */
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

interface PacedRequestsOptions {
  /** Whether the user can already work with the wallet, so that no answer is urgent. */
  isCalm?: () => boolean;
}

export function createPacedRequests(
  connection: ElectrumRequests,
  { isCalm = () => false }: PacedRequestsOptions = {},
) {
  const waiting = new Map(METHODS.map((method) => [method, [] as Question[]]));
  const getPace = () => (isCalm() ? CALM : HURRIED);
  let limit = HURRIED.most;
  let underWay = 0;
  let restsInARow = 0;
  let isResting = false;
  let answers = 0;
  const isLost = () => connection.connected === false;

  function askNext(): void {
    limit = Math.min(limit, getPace().most);
    const methods = isCalm() ? METHODS.toReversed() : METHODS;
    while (!isResting && !isLost() && underWay < Math.floor(limit)) {
      const question = methods
        .map((method) => waiting.get(method)!)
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
      const { most, slowAnswerMs, fewestWhenSlow } = getPace();
      const isSlow = performance.now() - askedAt > slowAnswerMs;
      if (!isSlow) limit = Math.min(most, limit + 1 / limit);
      else if (limit > fewestWhenSlow) limit--;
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
    limit = HURRIED.most;
    restsInARow = 0;
    isResting = false;
  };
  /** Moves the waiting requests about these addresses or transactions to the front. */
  const hurry = (params: ReadonlySet<string>): void => {
    const isLater = ({ param }: Question) => Number(!params.has(param));
    for (const questions of waiting.values()) questions.sort((a, b) => isLater(a) - isLater(b));
  };
  /** `goOn` is for a new connection, `forgetPace` for another server. */
  return Object.assign(request, { goOn: askNext, forgetPace, hurry });
}

/** Whether the server would answer later, or with fewer requests. */
function isOverload(error: unknown): boolean {
  return isAnswered(error) && OVERLOAD.test((error as Error).message) && !isTooLongHistory(error);
}
