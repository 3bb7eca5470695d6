/** By error code. */
const DISK_FAULTS: Partial<Record<string, string>> = {
  ENOSPC: "The disk is full. Free some space, and then try again.",
  EDQUOT: "Your space on this disk is used up. Free some, and then try again.",
  EROFS: "The disk is read-only. Make it writable, and then try again.",
};
const OUT_OF_REACH =
  "The file can't be used right now. Another program may have it open, or it may be in a place that you have no access to. Check that, and then try again.";

/** An error's message, or what it means for the user where the system refused a file. */
export function describeFault(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { code = "", message } = error as NodeJS.ErrnoException;
  // Only the messages of Node's file system begin with the code.
  const isAboutFile = code !== "" && message.startsWith(`${code}: `);
  return DISK_FAULTS[code] ?? (isAboutFile ? OUT_OF_REACH : message);
}

/** Throws the same error with a message for the user, and logs its own. */
export function throwDescribed(error: unknown): never {
  const { message } = error as Error;
  console.warn("[files]", message);
  throw Object.assign(error as Error, { message: describeFault(error) });
}
