import { forgetKey } from "../../wallets/encrypted-file.js";
import { type EthereumSession, getSession, resetState, setSession } from "../session.js";

/** Harmless if no wallet is open. */
export function close(): { ok: true } {
  const session = getSession();
  // This comes first, so that anything still waiting for an answer finds the session gone.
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
