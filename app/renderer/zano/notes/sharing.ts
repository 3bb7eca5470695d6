// Starts and ends the sharing of the open wallet's notes. Each function returns what went wrong, or
// "".
import { loadContacts } from "../contacts/contact-list.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { unqueueNotes } from "./own-notes.js";
import { forgetReadRecords } from "./shared-notes.js";
import { getNotesStatus, refreshNotesStatus } from "./status.js";
import { syncNotes } from "./sync.js";

/** Resolves once everything that can be exchanged now has been. The rest follows automatically. */
export async function startSharing(author: string): Promise<string> {
  const { currentWalletFile: walletFile } = state;
  const password = getSessionPassword();
  if (!walletFile || !password) return "wallet is locked";
  return attempt(async () => {
    const isCurrent = currentSession();
    const status = getNotesStatus() ?? (await refreshNotesStatus());
    // A leftover record would keep notes written since then from being sent.
    if (status) await forgetReadRecords(status.walletKey);
    // Some may belong to a wallet that used this file before.
    await unqueueNotes(walletFile);
    if (!isCurrent()) return "wallet is locked";
    const answer = await zano.notesEnable({ walletFile, password, author });
    if (!answer.ok) return answer.error || "enable failed";
    await refreshNotesStatus();
    await syncNotes();
    return "";
  });
}

export async function endSharing(): Promise<string> {
  const { currentWalletFile: walletFile } = state;
  if (!walletFile) return "no wallet open";
  return attempt(async () => {
    const status = getNotesStatus();
    const answer = await zano.notesDisable({ walletFile });
    if (!answer.ok) return answer.error || "disable failed";
    // Refresh the status first, so that a round under way can't add to what is being forgotten.
    await refreshNotesStatus();
    if (status) await forgetReadRecords(status.walletKey);
    return "";
  });
}

/** Called for a wallet whose notes are already shared. */
export async function chooseContactsSync(enabled: boolean): Promise<string> {
  const { currentWalletFile: walletFile } = state;
  if (!walletFile) return "no wallet open";
  return attempt(async () => {
    const answer = await zano.notesSetContactsSync({ walletFile, enabled });
    if (!answer.ok) return answer.error || "could not save the choice";
    await refreshNotesStatus();
    // The open contact book says who sees its contacts.
    await loadContacts();
    if (enabled) void syncNotes();
    return "";
  });
}

async function attempt(action: () => Promise<string>): Promise<string> {
  try {
    return await action();
  } catch (error) {
    return (error as Error).message || "unknown error";
  }
}
