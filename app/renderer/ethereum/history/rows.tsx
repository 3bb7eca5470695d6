// Draws the history of the active account.
import { currentSession, state } from "../state.js";

export function initHistory(): void {}

/** Fails when there is no answer. The rows shown stay then. */
export async function refreshHistory(): Promise<void> {
  const isCurrent = currentSession();
  const { rows } = await eth.history();
  if (isCurrent()) state.history = rows;
}
