// While an operation has the page to itself, every control marked with `data-busy-disable` stays
// disabled, including those that are drawn or enabled by their owner in the meantime.
type Control = HTMLButtonElement | HTMLInputElement;

/** Controls that would be enabled if the page weren't busy. */
const held = new Set<Control>();
let observer: MutationObserver | undefined;

/** Call it again to disable new controls at once instead of at the observer's next callback. */
export function holdBusyControls(): void {
  observer ??= new MutationObserver(hold);
  hold(observer.takeRecords());
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ["disabled"],
  });
}

export function freeBusyControls(): void {
  if (!observer) return;
  hold(observer.takeRecords());
  observer.disconnect();
  for (const control of held) control.disabled = false;
  held.clear();
}

function hold(changes: MutationRecord[]): void {
  for (const { type, target } of changes) {
    const control = target as Control;
    // Its owner has disabled it too, so it stays disabled afterwards.
    if (type === "attributes" && control.disabled) held.delete(control);
  }
  for (const control of document.querySelectorAll<Control>("[data-busy-disable]")) {
    if (control.disabled) continue;
    control.disabled = true;
    held.add(control);
  }
  // Drop the records of our own changes.
  observer?.takeRecords();
}
