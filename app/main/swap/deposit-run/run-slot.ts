// Allows one deposit at a time, whichever wallet signs it.

export interface BridgeRun {
  readonly id: string;
  /** Aborted when the user cancels the run. */
  readonly signal: AbortSignal;
}

let current: { run: BridgeRun; controller: AbortController } | null = null;

/** Null while another run is active. A cancelled run may still be finishing beside the new one. */
export function beginBridgeRun(id: string): BridgeRun | null {
  if (current && !current.run.signal.aborted) return null;
  const controller = new AbortController();
  const run = { id, signal: controller.signal };
  current = { run, controller };
  return run;
}

export function endBridgeRun(run: BridgeRun): void {
  if (current?.run === run) current = null;
}

/** Without an id, cancels whichever run is active. A request that an outside wallet already has can't be withdrawn. */
export function cancelBridgeRun({ runId }: { runId?: string } = {}): { ok: true } {
  if (current && (!runId || runId === current.run.id)) current.controller.abort();
  return { ok: true };
}
