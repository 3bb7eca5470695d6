// Actions of which a second run must not begin while the first still runs.
import { $ } from "./dom.js";

export interface SingleFlightOptions {
  /** The buttons that start the action: disabled while it runs. */
  buttonIds?: readonly string[];
  buttonId?: string;
  /** Takes the place of the buttons' whole content meanwhile. */
  pendingLabel?: string;
  /** Controls that would get in the action's way: disabled too, with their own label. */
  heldIds?: readonly string[];
}

const running = new Set<string>();

/** Answers false, without a run, while an action with the same key runs. */
export async function runSingleFlight(
  key: string,
  action: () => unknown,
  options: SingleFlightOptions = {},
): Promise<boolean> {
  if (running.has(key)) return false;
  const { buttonId, buttonIds = buttonId ? [buttonId] : [], pendingLabel, heldIds = [] } = options;
  running.add(key);
  const releases = [
    ...buttonIds.map((id) => holdButton(id, pendingLabel)),
    ...heldIds.map((id) => holdButton(id)),
  ];
  try {
    await action();
    return true;
  } finally {
    for (const release of releases) release();
    running.delete(key);
  }
}

function holdButton(id: string, pendingLabel?: string): () => void {
  const button = $<HTMLButtonElement>(id);
  const { disabled } = button;
  const hadFocus = document.activeElement === button;
  const content = [...button.childNodes];
  button.disabled = true;
  if (pendingLabel) button.textContent = pendingLabel;
  return () => {
    button.disabled = disabled;
    if (pendingLabel) button.replaceChildren(...content);
    // A disabled button loses it, and the keyboard would go on from the page's start.
    if (hadFocus && document.activeElement === document.body) button.focus();
  };
}
