// The one deposit that may be under way, whichever wallet signs it.

export interface BridgeRun {
  readonly id: string;
  readonly isCancelled: boolean;
}

let current: { id: string; isCancelled: boolean } | null = null;

/** Null while another one goes on. One that was cancelled may still come to its end beside the new one. */
export function beginBridgeRun(id: string): BridgeRun | null {
  if (current && !current.isCancelled) return null;
  current = { id, isCancelled: false };
  return current;
}

export function endBridgeRun(run: BridgeRun): void {
  if (current === run) current = null;
}

/** Without an id whichever run goes on. What its wallet was asked to sign can't be called back. */
export function cancelBridgeRun({ runId }: { runId?: string } = {}): { ok: true } {
  if (current && (!runId || runId === current.id)) current.isCancelled = true;
  return { ok: true };
}
