// Quit steps of the parts that are loaded only when they are needed.
interface LateStep {
  label: string;
  run: () => unknown;
}

const steps: LateStep[] = [];

/** Called by such a part when it is loaded. */
export function endAtQuit(label: string, run: () => unknown): void {
  steps.push({ label, run });
}

export const getLateSteps = (): readonly LateStep[] => steps;
