// The open wallet, when its notes can be exchanged with its other holders right now.
import { createLogger } from "../../lib/logger.js";
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import { currentRun, readProgramState } from "../backend/program-state.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { getNotesStatus, isSharing, refreshNotesStatus } from "./status.js";

export interface SharedWallet {
  walletFile: string;
  /** Names the wallet in what the page keeps. */
  walletKey: string;
  deviceId: string;
  contactsSync: boolean;
  /** To be asked after every wait: false once the wallet was left, or isn't shared any more. */
  isShared: () => boolean;
}

const log = createLogger("notes-sync");

/** The keys could not be had, and asking again in the same session would only run the wallet program once more. */
let isRefused = () => false;

/** Null for a wallet that isn't shared, or can't be reached. A wallet that isn't shared causes no request. */
export async function openSharedWallet(): Promise<SharedWallet | null> {
  const { currentWalletFile: walletFile } = state;
  const password = getSessionPassword();
  if (!walletFile || !password) return null;
  const isCurrent = currentSession();
  const known = getNotesStatus() ?? (await refreshNotesStatus());
  if (!known?.enabled || !isCurrent()) return null;
  const program = await readProgramState();
  // Another wallet's program may still have to end.
  const isOther = program.walletFile && !isSameWalletFile(program.walletFile, walletFile);
  if (program.status !== "running" || isOther || !isCurrent()) return null;

  // The main process forgets the keys by itself, as when the wallet program ends.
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
  // A wallet program that has yet to answer is asked again.
  if (answer.starting || !isSameSession()) return false;
  isRefused = () => isSameSession() && isSameRun();
  log.warn("notes key derivation failed — sync dormant this session:", answer.error);
  return false;
}
