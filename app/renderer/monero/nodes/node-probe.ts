// Checks whether the configured node answers.
import { readNodeAddress } from "./node-address.js";

export interface DaemonProbe {
  ok: boolean;
  /** Not `ok`, since the wallet's coins don't exist there. */
  ofTestNetwork: boolean;
  /** What to tell the user if this computer's date is the reason, or "". */
  wrongDate: string;
  /** When the answer came, in epoch milliseconds. */
  ts: number;
}

let last: DaemonProbe | null = null;
let current: Promise<DaemonProbe> | null = null;

/** Never throws. Calls during a probe share its result. */
export function probeDaemon(): Promise<DaemonProbe> {
  if (current) return current;
  const own = ask().then((answer) => {
    const probe = { ...answer, ts: Date.now() };
    // Otherwise, the probe was for a previous node.
    if (current === own) {
      last = probe;
      current = null;
    }
    return probe;
  });
  current = own;
  return own;
}

/** Returns the last probe if it is younger than `maxAgeMs`. */
export function getFreshProbe(maxAgeMs: number): DaemonProbe | null {
  return last && Date.now() - last.ts < maxAgeMs ? last : null;
}

/** Call this after switching to another node. */
export function forgetDaemonProbe(): void {
  last = current = null;
}

async function ask(): Promise<Omit<DaemonProbe, "ts">> {
  const daemonAddress = await readNodeAddress();
  const node = await monero.getinfo({ daemonAddress }).catch(() => null);
  return {
    ok: node?.ok === true,
    ofTestNetwork: node?.ofTestNetwork === true,
    wrongDate: node?.wrongDate ?? "",
  };
}
