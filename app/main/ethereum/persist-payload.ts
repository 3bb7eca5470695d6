// Writes what the open wallet remembers back to its file. A session that has ended never does.
import type { EthereumWalletPayload } from "./model.js";
import { assertOpen, type EthereumSession } from "./session.js";
import { saveWallet } from "./store.js";

/** Only logs a failure, since the next write makes up for it. */
export function persistPayload(session: EthereumSession): void {
  try {
    savePayload(session);
  } catch (error) {
    console.warn("[eth] failed to persist pending-tx cache:", (error as Error).message);
  }
}

/** If the file can't be written, throws with nothing changed. `failure` is the message for that. */
export function saveChange(
  session: EthereumSession,
  change: Partial<Pick<EthereumWalletPayload, "accounts" | "pendingTxs">>,
  failure: string,
): void {
  const { payload } = session;
  const before = { ...payload };
  Object.assign(payload, change);
  try {
    savePayload(session);
  } catch (error) {
    Object.assign(payload, before);
    throw new Error(`${failure}. ${(error as Error).message}`, { cause: error });
  }
}

function savePayload(session: EthereumSession): void {
  assertOpen(session);
  saveWallet(session.walletFile, session.payload, session.fileKey);
}
