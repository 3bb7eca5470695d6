// Restarts the application into its downloaded version.
import type { Failure } from "../../../contract/records/application.js";

export const PREPARING_TEXT = "Preparing to restart…";

let mayClose = () => Promise.resolve(true);

/** Sets a question to ask before the wallet is closed. The restart only happens when it resolves to true. */
export function askBeforeRestart(question: () => Promise<boolean>): void {
  mayClose = question;
}

/**
 * Returns a message for the user, or null when they decide to stay. The update is unpacked before the page's
 * question, because the page keeps working meanwhile: the question must take into account what it does then.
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
