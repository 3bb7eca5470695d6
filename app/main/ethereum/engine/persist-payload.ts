// Writes what the open wallet remembers back to its file. A session that has ended never does.
import { saveWallet } from "../store.js";
import { type EthereumSession, isOpen } from "./session.js";

/** Throws if the file can't be written. */
export function savePayload(session: EthereumSession): void {
  if (!isOpen(session)) throw new Error("No Ethereum wallet is open");
  saveWallet(session.walletFile, session.payload, session.fileKey);
}

/** Only logs a failure, since the next write makes up for it. */
export function persistPayload(session: EthereumSession): void {
  try {
    savePayload(session);
  } catch (error) {
    console.warn("[eth] failed to persist pending-tx cache:", (error as Error).message);
  }
}
