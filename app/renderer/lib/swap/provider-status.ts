// An order's progress, in the statuses that all providers share.

/** The steps of an order, with their labels. */
export const SWAP_STATUS_STEPS = [
  { key: "waiting", label: "Waiting for deposit" },
  { key: "confirming", label: "Confirming on chain" },
  { key: "exchanging", label: "Exchanging" },
  { key: "sending", label: "Sending to your wallet" },
  { key: "success", label: "Complete" },
] as const;
const ENDED_WITHOUT_PAYOUT = ["refunded", "expired", "failed"];
/** Exchanges' own words for an order that takes no deposit any more, such as "cancelled" and "timeout". */
const CLOSED_STATUS = /^(?:cancel|reject|block|clos|halt|err|fail|time)/;
/** Exchanges' own words that help a user who asks about the order. Any other could be a text to the user. */
const SHOWN_WORDS =
  "new created pending awaiting hold on_hold verifying verification kyc aml review frozen suspended".split(
    " ",
  );

export interface ProviderStatus {
  phase: string;
  /** The index in `SWAP_STATUS_STEPS`; -1 for an order that ended without its payout. */
  stepIndex: number;
  terminal: boolean;
  ok: boolean;
}

/**
 * A status that this wallet doesn't know counts as still waiting. That is only for display: it says nothing
 * about whether the deposit may be paid.
 */
export function mapProviderStatus(status?: string): ProviderStatus {
  const phase = status?.toLowerCase() || "waiting";
  if (ENDED_WITHOUT_PAYOUT.includes(phase)) {
    return { phase, stepIndex: -1, terminal: true, ok: false };
  }
  const stepIndex = SWAP_STATUS_STEPS.findIndex(({ key }) => key === phase);
  return { phase, stepIndex: Math.max(stepIndex, 0), terminal: phase === "success", ok: true };
}

/** Names a status that isn't one of the shared ones; "" for any other. */
export function findForeignStatus(status = ""): string {
  const { phase } = mapProviderStatus(status);
  const isKnown =
    ENDED_WITHOUT_PAYOUT.includes(phase) || SWAP_STATUS_STEPS.some(({ key }) => key === phase);
  if (isKnown) return "";
  return SHOWN_WORDS.find((word) => word === phase)?.replace("_", " ") ?? "an unknown status";
}

/** The status of an order that nobody has paid. It stays payable with a word like "new", which this wallet doesn't know. */
export function readUnpaidStatus(status: string): string {
  if (!findForeignStatus(status)) return status;
  return CLOSED_STATUS.test(status) ? "failed" : "waiting";
}

export function isProviderSwapDone(order: { status?: string }): boolean {
  return mapProviderStatus(order.status).terminal;
}
