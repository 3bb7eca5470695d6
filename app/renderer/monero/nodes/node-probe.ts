// Whether the node that is set answers.
import { readNodeAddress } from "./node-address.js";

export interface DaemonProbe {
  ok: boolean;
  /** When the answer came, in milliseconds. */
  ts: number;
}

let last: DaemonProbe | null = null;
let current: Promise<DaemonProbe> | null = null;

/** One probe at a time: whoever asks meanwhile gets its answer. Never fails. */
export function probeDaemon(): Promise<DaemonProbe> {
  if (current) return current;
  const own = ask().then((ok) => {
    const probe = { ok, ts: Date.now() };
    // Otherwise it was of another node.
    if (current === own) {
      last = probe;
      current = null;
    }
    return probe;
  });
  current = own;
  return own;
}

/** Answers the last probe if it is younger than that. */
export function getFreshProbe(maxAgeMs: number): DaemonProbe | null {
  return last && Date.now() - last.ts < maxAgeMs ? last : null;
}

/** For another node. */
export function forgetDaemonProbe(): void {
  last = current = null;
}

async function ask(): Promise<boolean> {
  const daemonAddress = await readNodeAddress();
  const node = await monero.getinfo({ daemonAddress }).catch(() => null);
  return node?.ok === true;
}
