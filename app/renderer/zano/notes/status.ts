// Whether the page's wallet shares its notes, according to the main process's last answer.
import type { NotesStatus } from "../../../contract/records/notes.js";
import { createListeners } from "../../lib/listeners.js";
import { currentSession, onSessionChange, state } from "../state.js";

/** Null while unknown. */
let status: NotesStatus | null = null;
const listeners = createListeners<[]>("notes-sync");

export const onNotesStatusChanged = listeners.add;
export const getNotesStatus = () => status;
export const isSharing = () => status?.enabled === true;

/** Called once, when the page starts. */
export function initNotesStatus(): void {
  onSessionChange(() => {
    setStatus(null);
    void refreshNotesStatus();
  });
}

/** Works for a locked wallet too. If the status can't be read, the last known one stays. */
export async function refreshNotesStatus(): Promise<NotesStatus | null> {
  const { currentWalletFile: walletFile } = state;
  if (!walletFile) return null;
  const isCurrent = currentSession();
  const answer = await zano.notesStatus({ walletFile }).catch(() => null);
  if (!isCurrent()) return null;
  if (answer?.ok) setStatus(answer);
  return status;
}

function setStatus(next: NotesStatus | null): void {
  const isSame = JSON.stringify(next) === JSON.stringify(status);
  status = next;
  if (!isSame) listeners.tell();
}
