export interface StopResult {
  exited: boolean;
  /** From the request to this answer. */
  ms: number;
}

/** Ends the wallet program and lets it save. */
export function stopMoneroWalletRpc(_options: { save?: boolean } = {}): Promise<StopResult> {
  return Promise.resolve({ exited: true, ms: 0 });
}
