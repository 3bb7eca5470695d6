// Errors that tell whether a failed request reached the other side, which matters for payments.

/** The other side answered with an error, so it didn't take the request. */
export function answeredError(message: string): Error & { rpcAnswered: true } {
  return Object.assign(new Error(message), { rpcAnswered: true as const });
}

/** The request never left. */
export function notSentError(message: string): Error & { notSent: true } {
  return Object.assign(new Error(message), { notSent: true as const });
}

export function isAnswered(error: unknown): boolean {
  return (error as { rpcAnswered?: unknown } | null | undefined)?.rpcAnswered === true;
}

export function isNotSent(error: unknown): boolean {
  return (error as { notSent?: unknown } | null | undefined)?.notSent === true;
}
