import type { ProbeOutcome } from "../../wallet-program/sync-phase.js";

/**
 * Tells a server that has stopped accepting connections from a busy one: the refresh runs on the
 * thread that serves calls, so a wallet that finishes passes but answers no call will never answer.
 */
export function createDeafRpcDetector({ probes = 4, passes = 3 } = {}) {
  let unanswered = 0;
  let passesSince = 0;
  const isDeaf = () => unanswered >= probes && passesSince >= passes;
  const reset = () => {
    unanswered = 0;
    passesSince = 0;
  };
  return {
    reset,
    isDeaf,
    note(probe: ProbeOutcome, refreshPasses = 0): boolean {
      if (probe === "answered") reset();
      if (probe === "unanswered") {
        unanswered += 1;
        passesSince += refreshPasses;
      }
      return isDeaf();
    },
  };
}
