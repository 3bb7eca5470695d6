// Runs actions that must not start again while they are still running.
import { $ } from "./dom.js";

export interface SingleFlightOptions {
  /** The buttons that start the action: disabled while it runs. */
  buttonIds?: readonly string[];
  buttonId?: string;
  /** Replaces the buttons' whole content while the action runs. */
  pendingLabel?: string;
  /** Controls that would interfere with the action: disabled too, but they keep their label. */
  heldIds?: readonly string[];
}

const running = new Set<string>();

/** Returns false without running `action` while another one with the same key is running. */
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
    // A disabled button loses the focus, and the next Tab would start from the top of the page.
    if (hadFocus && document.activeElement === document.body) button.focus();
  };
}
