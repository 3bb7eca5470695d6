// What the quit has to end of parts that are loaded only when someone needs them.
import type { CleanupStep } from "./shutdown.js";

const steps: CleanupStep[] = [];

/** For a part to call when it is loaded. */
export function endAtQuit(label: string, run: () => unknown): void {
  steps.push({ label, run });
}

export const getLateSteps = (): CleanupStep[] => steps;
