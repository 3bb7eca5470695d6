// Restarts the application into its downloaded version.
import type { Failure } from "../../../contract/records/application.js";

export const PREPARING_TEXT = "Preparing to restart…";

let mayClose = () => Promise.resolve(true);

/** For what the page asks before its wallet is closed. */
export function askBeforeRestart(question: () => Promise<boolean>): void {
  mayClose = question;
}

/**
 * Returns what to tell the user, or null when they stay. The version is unpacked before the question,
 * because the page goes on meanwhile: what it does then counts.
 */
export async function restartIntoUpdate(
  button: HTMLButtonElement,
  isWanted = () => true,
): Promise<string | null> {
  button.disabled = true;
  try {
    requireOk(await zano.updaterPrepare());
    if (isWanted() && (await mayClose())) {
      requireOk(await zano.updaterApplyAndRestart());
      return "Restarting…";
    }
  } catch (error) {
    button.disabled = false;
    return `Couldn't restart: ${(error as Error).message || "unknown error"}`;
  }
  button.disabled = false;
  return null;
}

function requireOk(answer: { ok: true } | Failure): void {
  if (!answer.ok) throw new Error(answer.error);
}
