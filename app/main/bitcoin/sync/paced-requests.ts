// Asks for many things at once over one connection, and for fewer when the server has had enough.
import { isAnswered, isNotSent } from "../../request-errors.js";
import type { ElectrumRequests } from "../model.js";

/** Fills a line with a reply time of 50 ms as far as public servers answer. */
const MOST_UNDER_WAY = 100;
/** After each refusal in a row. */
const RESTS_MS = [1_000, 2_000, 4_000, 8_000, 16_000];
/** How servers say that they are asked too much. */
const OVERLOAD = /excessive|busy|too many|rate.?limit|throttl|overload/i;

/** What reveals further questions goes first: all that is left at the end then goes side by side. */
const METHODS = [
  "blockchain.scripthash.subscribe",
  "blockchain.scripthash.get_history",
  "blockchain.transaction.get",
  "blockchain.scripthash.listunspent",
] as const;
type PacedMethod = (typeof METHODS)[number];

interface Question {
  method: PacedMethod;
  param: string;
  refusals: number;
  resolve: (answer: unknown) => void;
  reject: (error: unknown) => void;
}

export function createPacedRequests(connection: ElectrumRequests) {
  const waiting = new Map(METHODS.map((method) => [method, [] as Question[]]));
  let limit = MOST_UNDER_WAY;
  let underWay = 0;
  let restsInARow = 0;
  let isResting = false;

  function askNext(): void {
    while (!isResting && underWay < Math.floor(limit)) {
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
    try {
      resolve(await connection.request(method, [param]));
      restsInARow = 0;
      limit = Math.min(MOST_UNDER_WAY, limit + 1 / limit);
    } catch (error) {
      const isRefused = isOverload(error);
      // A line that was cut, or a server that fell silent, may have had enough as well.
      if (isRefused || !(isAnswered(error) || isNotSent(error))) rest();
      if (isRefused && question.refusals++ < RESTS_MS.length)
        waiting.get(method)!.unshift(question);
      else reject(error);
    }
  }

  /** One for all that were refused together. */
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

  return (method: PacedMethod, param: string): Promise<unknown> =>
    new Promise((resolve, reject) => {
      waiting.get(method)!.push({ method, param, refusals: 0, resolve, reject });
      askNext();
    });
}

/** The server would answer later, or somebody who asks less. */
export function isOverload(error: unknown): boolean {
  return isAnswered(error) && OVERLOAD.test((error as Error).message);
}
