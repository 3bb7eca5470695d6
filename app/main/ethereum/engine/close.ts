import { forgetKey } from "../../wallets/encrypted-file.js";
import { type EthereumSession, getSession, resetState, setSession } from "./session.js";

/** Harmless where nothing is open. */
export function close(): { ok: true } {
  const session = getSession();
  // First of all, so that whatever still waits for an answer finds it gone.
  setSession(null);
  if (session) letGo(session);
  resetState();
  return { ok: true };
}

function letGo(session: EthereumSession): void {
  clearTimeout(session.refreshTimer ?? undefined);
  clearInterval(session.pollTimer ?? undefined);
  session.wallet.privateKey.fill(0);
  forgetKey(session.fileKey);
  session.payload.mnemonic = "";
  session.payload.passphrase = "";
  session.plans.clear();
  session.broadcasting.clear();
  session.accountHolds.clear();
}
