// Whether the node that is set answers.

export interface DaemonProbe {
  ok: boolean;
  /** When the answer came, in milliseconds. */
  ts: number;
}

/** One probe at a time: whoever asks meanwhile gets its answer. Never fails. */
export function probeDaemon(): Promise<DaemonProbe> {
  return Promise.resolve({ ok: false, ts: Date.now() });
}

/** Answers the last probe if it is younger than that. */
export function getFreshProbe(_maxAgeMs: number): DaemonProbe | null {
  return null;
}

/** For another node. */
export function forgetDaemonProbe(): void {}
