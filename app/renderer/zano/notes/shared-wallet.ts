// The open wallet, if its notes can be exchanged with its other holders right now.
import { createLogger } from "../../lib/logger.js";
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import { currentRun, readProgramState } from "../backend/program-state.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { getNotesStatus, isSharing, refreshNotesStatus } from "./status.js";

export interface SharedWallet {
  walletFile: string;
  /** Identifies the wallet in the page's stored records. */
  walletKey: string;
  deviceId: string;
  contactsSync: boolean;
  /** Check this after every wait: it turns false once the wallet is left or no longer shared. */
  isShared: () => boolean;
}

const log = createLogger("notes-sync");

/** Deriving the keys failed. Trying again in the same session would only run the wallet program once more. */
let isRefused = () => false;

/** Returns null if the wallet isn't shared, which causes no request, or can't be reached. */
export async function openSharedWallet(): Promise<SharedWallet | null> {
  const { currentWalletFile: walletFile } = state;
  const password = getSessionPassword();
  if (!walletFile || !password) return null;
  const isCurrent = currentSession();
  const known = getNotesStatus() ?? (await refreshNotesStatus());
  if (!known?.enabled || !isCurrent()) return null;
  const program = await readProgramState();
  // Another wallet's program may still be shutting down.
  const isOther = program.walletFile && !isSameWalletFile(program.walletFile, walletFile);
  if (program.status !== "running" || isOther || !isCurrent()) return null;

  // The main process can drop the keys at any time, for example when the wallet program ends.
  const status = await refreshNotesStatus();
  if (!status?.enabled) return null;
  if (!status.keysReady && !(await deriveKeys(walletFile, password))) return null;
  const { walletKey, deviceId, contactsSync } = status;
  const isShared = () => isCurrent() && isSharing();
  return isShared() ? { walletFile, walletKey, deviceId, contactsSync, isShared } : null;
}

async function deriveKeys(walletFile: string, password: string): Promise<boolean> {
  if (isRefused()) return false;
  const [isSameSession, isSameRun] = [currentSession(), currentRun()];
  const answer = await zano
    .notesUnlockDerive({ walletFile, password })
    .catch(({ message }: Error) => ({ ok: false as const, error: message, starting: undefined }));
  if (answer.ok) return true;
  // If the wallet program is still starting, the next round asks again.
  if (answer.starting || !isSameSession()) return false;
  isRefused = () => isSameSession() && isSameRun();
  log.warn("notes key derivation failed — sync dormant this session:", answer.error);
  return false;
}
