import { type BitcoinSession, getSession, resetState, setSession } from "./session.js";

/** Harmless where nothing is open. */
export function close(): { ok: true } {
  const session = getSession();
  // First of all, so that whatever still waits for an answer finds it gone.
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
    () => session.root.wipePrivateData(),
    ...[...session.accountNodes.values()].map((node) => () => node.wipePrivateData()),
    () => recordsKey?.fill(0),
  ];
  for (const step of steps) {
    try {
      step();
    } catch {
      // The others matter as much.
    }
  }
  payload.mnemonic = "";
  payload.passphrase = "";
  session.recordsKey = null;
  session.accountNodes.clear();
  session.plans.clear();
}
