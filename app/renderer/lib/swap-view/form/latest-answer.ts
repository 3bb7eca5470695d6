// Handles one question at a time. Whatever arrives for an earlier one is dropped, be it an answer or an error.

export interface AnswerWait<Answer> {
  /** Aborted as soon as another question replaces this one. */
  signal: AbortSignal;
  /** Takes a partial answer before the complete one. */
  onFirst: (answer: Answer) => void;
}

interface LatestAnswerOptions<Question, Answer> {
  fetch: (question: Question, wait: AnswerWait<Answer>) => Promise<Answer>;
  /** Whether a part of the answer is missing for now. The question is then repeated until it has arrived. */
  isIncomplete?: (answer: Answer) => boolean;
  /** Called when an answer or an error has arrived. */
  onNews: () => void;
  /** Whether the user sees the result. */
  isWatched: () => boolean;
}

const RETRY_MS = 15_000;

export interface AnswerState<Question, Answer> {
  /** Stays until there is another answer, but is outdated once something else is asked. */
  answered?: { question: Question; answer: Answer; isWhole: boolean; isOutdated?: boolean };
  isLoading: boolean;
  failure?: unknown;
}

/** Two questions are the same if they have the same JSON. */
export function createLatestAnswer<Question, Answer>(
  options: LatestAnswerOptions<Question, Answer>,
) {
  let current = "";
  let state: AnswerState<Question, Answer> = { isLoading: false };
  let wait = new AbortController();
  let answeredAt = readClocks();

  function begin(question: Question | null): AbortSignal {
    wait.abort();
    wait = new AbortController();
    current = JSON.stringify(question);
    return wait.signal;
  }

  /** Does nothing for the question that was asked last, whatever its result was. */
  function ask(question: Question, delayMs = 0): void {
    if (JSON.stringify(question) === current) return;
    const signal = begin(question);
    const { answered } = state;
    state = { answered: answered && { ...answered, isOutdated: true }, isLoading: true };
    setTimeout(() => void run(question, signal), delayMs);
  }

  async function run(
    question: Question,
    signal: AbortSignal,
    onPart?: (answer: Answer) => void,
  ): Promise<void> {
    const take = (next: AnswerState<Question, Answer>) => {
      if (signal.aborted) return;
      state = next;
      answeredAt = readClocks();
      options.onNews();
    };
    if (signal.aborted) return;
    // The user may already be using an incomplete answer, so neither a smaller part nor an error replaces it.
    const isRepeat = state.answered !== undefined && !state.isLoading;
    try {
      const onFirst = (answer: Answer) => {
        if (isRepeat) return;
        take({ answered: { question, answer, isWhole: false }, isLoading: true });
        onPart?.(answer);
      };
      const answer = await options.fetch(question, { signal, onFirst });
      take({ answered: { question, answer, isWhole: true }, isLoading: false });
      if (options.isIncomplete?.(answer)) retryLater(question, signal);
    } catch (failure) {
      if (!isRepeat) take({ isLoading: false, failure: failure ?? new Error() });
      retryLater(question, signal);
    }
  }

  /** The user can't do anything about a service that is down, so this retries by itself while they are watching. */
  function retryLater(question: Question, signal: AbortSignal): void {
    setTimeout(() => {
      if (signal.aborted) return;
      if (options.isWatched()) void run(question, signal);
      else retryLater(question, signal);
    }, RETRY_MS);
  }

  /** Allows the same question to be asked again. The earlier answer stays until then. */
  function renew(): void {
    const { answered, isLoading } = state;
    // A request that hasn't returned anything yet is as good as a new one.
    if (!isLoading || (answered && !answered.isOutdated)) current = "";
  }

  /**
   * Repeats the question that was answered last. Resolves as soon as a part of the new answer is enough, or
   * nothing more will arrive.
   */
  async function askAgain(isEnough: (answer: Answer) => boolean): Promise<void> {
    const { answered } = state;
    if (!answered) return;
    const signal = begin(answered.question);
    state = { answered, isLoading: true };
    await new Promise<void>((resolve) => {
      const onPart = (answer: Answer) => {
        if (isEnough(answer)) resolve();
      };
      void run(answered.question, signal, onPart).then(resolve);
    });
  }

  function getAgeMs(): number {
    const now = readClocks();
    return Math.max(now.wall - answeredAt.wall, now.steady - answeredAt.steady);
  }

  /** Stores an answer that was obtained in another way. */
  function put(question: Question, answer: Answer): void {
    begin(question);
    state = { answered: { question, answer, isWhole: true }, isLoading: false };
  }

  function clear(): void {
    begin(null);
    state = { isLoading: false };
  }

  return { ask, askAgain, renew, put, clear, getAgeMs, getState: () => state };
}

/** The first clock can be set back, and the second stands still while the computer sleeps. */
const readClocks = () => ({ wall: Date.now(), steady: performance.now() });
