/** Marks the page while Caps Lock is on, which the label of a password field then says. */
export function initCapsLock(): void {
  for (const type of ["keydown", "mousedown"] as const) {
    document.addEventListener(type, follow, { capture: true });
  }
}

function follow(event: KeyboardEvent | MouseEvent): void {
  // While the key itself is pressed, systems differ in whether they report the old state or the new one.
  if ("key" in event && event.key === "CapsLock") return;
  document.documentElement.toggleAttribute("data-caps-lock", event.getModifierState("CapsLock"));
}
