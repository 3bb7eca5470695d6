// Errors that tell whether a failed request reached the other side, which matters for payments.

/** The other side answered with an error, so it didn't take the request. */
export function answeredError(message: string): Error & { rpcAnswered: true } {
  return Object.assign(new Error(message), { rpcAnswered: true as const });
}

/** The request never left. */
export function notSentError(message: string): Error & { notSent: true } {
  return Object.assign(new Error(message), { notSent: true as const });
}

/**
 * An error in the words of the other side. A node could write anything into them, and the wallet programs repeat what
 * their node says, so pages show `ownWords` instead.
 */
export class QuotedError extends Error {
  readonly rpcAnswered = true;

  constructor(
    message: string,
    public ownWords: string,
    /** The other side's own code for the error. */
    readonly refusalCode?: number,
  ) {
    super(message);
  }
}

/** The error's message as a page may show it. */
export function describeForPage(error: unknown): string {
  return error instanceof QuotedError ? error.ownWords : (error as Error).message;
}

export function isAnswered(error: unknown): boolean {
  return (error as { rpcAnswered?: unknown } | null | undefined)?.rpcAnswered === true;
}

export function isNotSent(error: unknown): boolean {
  return (error as { notSent?: unknown } | null | undefined)?.notSent === true;
}
