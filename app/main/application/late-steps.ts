// Quit steps of the parts that are loaded only when they are needed.
import type { CleanupStep } from "./shutdown.js";

const steps: CleanupStep[] = [];

/** Called by such a part when it is loaded. */
export function endAtQuit(label: string, run: () => unknown): void {
  steps.push({ label, run });
}

export const getLateSteps = (): CleanupStep[] => steps;
