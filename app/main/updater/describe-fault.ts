/** An error's message, or what it means for the user where that differs. */
export function describeFault(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return isDiskFull(error)
    ? "The disk is full. Free some space, and then try again."
    : error.message;
}

/** Node and `tar` describe it alike; the error of `tar` holds what it printed. */
function isDiskFull({ message, cause }: Error): boolean {
  if (/no space left|quota exceeded/i.test(message)) return true;
  return cause instanceof Error && isDiskFull(cause);
}
