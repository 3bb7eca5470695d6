// While an operation has the page to itself, every control marked with `data-busy-disable` is disabled:
// also one that is drawn meanwhile, or that its owner enables.
type Control = HTMLButtonElement | HTMLInputElement;

/** Would be enabled if the page weren't busy. */
const held = new Set<Control>();
let observer: MutationObserver | undefined;

/** Can be called again, for what is disabled before the next event. */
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
    // Its owner has disabled it, too.
    if (type === "attributes" && control.disabled) held.delete(control);
  }
  for (const control of document.querySelectorAll<Control>("[data-busy-disable]")) {
    if (control.disabled) continue;
    control.disabled = true;
    held.add(control);
  }
  // What was changed here.
  observer?.takeRecords();
}
