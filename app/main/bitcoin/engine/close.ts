import { saveLearnedAtClose } from "./learned.js";
import { type BitcoinSession, getSession, resetState, setSession } from "./session.js";

/** Harmless if no wallet is open. */
export function close(): { ok: true } {
  const session = getSession();
  // This comes first, so that anything still waiting for an answer finds the session gone.
  setSession(null);
  if (session) letGo(session);
  resetState();
  return { ok: true };
}

function letGo(session: BitcoinSession): void {
  const { manager, payload, recordsKey } = session;
  const steps = [
    () => clearTimeout(session.refreshTimer ?? undefined),
    () => clearTimeout(session.recheckTimer ?? undefined),
    () => manager.stop(),
    () => saveLearnedAtClose(session),
    () => session.root.wipePrivateData(),
    ...[...session.accountNodes.values()].map((node) => () => node.wipePrivateData()),
    () => recordsKey?.fill(0),
  ];
  for (const step of steps) {
    try {
      step();
    } catch {
      // The other steps matter as much.
    }
  }
  payload.mnemonic = "";
  payload.passphrase = "";
  session.recordsKey = null;
  session.accountNodes.clear();
  session.plans.clear();
}
