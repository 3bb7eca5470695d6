/** An error's message, or what it means for the user where that differs. */
export function describeFault(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return (error as NodeJS.ErrnoException).code === "ENOSPC"
    ? "The disk is full. Free some space, and then try again."
    : error.message;
}
