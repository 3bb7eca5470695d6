// How far an order is, by the words that all providers share.

/** Of an order's way, each with what the user reads. */
export const SWAP_STATUS_STEPS = [
  { key: "waiting", label: "Waiting for deposit" },
  { key: "confirming", label: "Confirming on chain" },
  { key: "exchanging", label: "Exchanging" },
  { key: "sending", label: "Sending to your wallet" },
  { key: "success", label: "Complete" },
] as const;
const ENDED_WITHOUT_PAYOUT = ["refunded", "expired", "failed"];

export interface ProviderStatus {
  phase: string;
  /** In `SWAP_STATUS_STEPS`; -1 for an order that ended without its payout. */
  stepIndex: number;
  terminal: boolean;
  ok: boolean;
}

/**
 * A word that this wallet doesn't know counts as still waiting. That is for display: it says nothing about
 * whether the deposit may be paid.
 */
export function mapProviderStatus(status?: string): ProviderStatus {
  const phase = status?.toLowerCase() || "waiting";
  if (ENDED_WITHOUT_PAYOUT.includes(phase)) {
    return { phase, stepIndex: -1, terminal: true, ok: false };
  }
  const stepIndex = SWAP_STATUS_STEPS.findIndex(({ key }) => key === phase);
  return { phase, stepIndex: Math.max(stepIndex, 0), terminal: phase === "success", ok: true };
}

export function isProviderSwapDone(order: { status?: string }): boolean {
  return mapProviderStatus(order.status).terminal;
}
