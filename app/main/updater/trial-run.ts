import { execFile } from "node:child_process";
import { promisify } from "node:util";

/**
 * The application ends as soon as its code is loaded when it is started with this argument. Installed copies pass it to
 * newer versions, so it must never change.
 */
export const TRIAL_ARGUMENT = "--trial-run";
/** A virus scanner may read the whole program before its first run. */
const LIMIT_MS = 60_000;

/** The release can't replace the running version, because nothing would start any more. */
export class UnfitRelease extends Error {
  constructor(cause?: unknown) {
    super("This update doesn't run on this computer.", { cause });
  }
}

/** Throws `UnfitRelease` if a version can't start. It opens no window and touches no data. */
export async function tryVersion(
  [program, mainModule]: [string, string],
  limitMs = LIMIT_MS,
): Promise<void> {
  // A program that hangs may ignore a request to end.
  const options = { timeout: limitMs, killSignal: "SIGKILL" } as const;
  await promisify(execFile)(program, [mainModule, TRIAL_ARGUMENT], options).catch(
    (cause: unknown) => {
      console.warn("[updater] the new version doesn't start:", cause);
      throw new UnfitRelease(cause);
    },
  );
}
