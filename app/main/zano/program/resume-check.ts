// After a sleep the wallet is behind the node as a matter of course. Only two samples that show it
// frozen while the node is ahead prove that it lost its link. A wrong verdict would restart a healthy
// wallet in the middle of its scan, so everything weaker is left to the slower detectors.

/** Naps up to this long are not probed. */
export const RESUME_NAP_THRESHOLD_MS = 60_000;
/** Gives the network time to come back before the first sample. */
export const RESUME_PROBE_DELAY_MS = 12_000;
export const RESUME_PROBE_GAP_MS = 15_000;
/** A node this many blocks ahead has moved on without the wallet. */
const RESUME_BEHIND_GAP = 3;

export interface ResumeSample {
  /** 0 is an answer (an empty local chain); null means no answer. */
  walletHeight?: number | null;
  daemonHeight?: number | null;
}

export type ResumeVerdict = "healthy" | "stale-link" | "dead" | "inconclusive";

export function evaluateResumeProbe({
  napMs = 0,
  procAlive = true,
  samples = [],
}: {
  napMs?: number;
  procAlive?: boolean;
  samples?: ResumeSample[];
}): ResumeVerdict {
  if (!procAlive) return "dead";
  if (!Number.isFinite(napMs) || napMs <= RESUME_NAP_THRESHOLD_MS) return "healthy";

  const [first, second] = samples;
  if (!first || !second) return "inconclusive";
  if (!(first.daemonHeight! > 0) || !(second.daemonHeight! > 0)) return "inconclusive";
  if (!Number.isFinite(first.walletHeight) || !Number.isFinite(second.walletHeight)) {
    return "inconclusive";
  }
  const before = first.walletHeight!;
  const after = second.walletHeight!;
  if (after > before) return "healthy";
  if (before <= 0 || after <= 0) return "inconclusive";
  const frozen = after === before && second.daemonHeight! >= after + RESUME_BEHIND_GAP;
  return frozen ? "stale-link" : "healthy";
}
