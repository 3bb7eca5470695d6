// Keeps the keyboard focus on a card whose controls change with what it shows.

/** Marks where the keyboard focus goes when a view of the card appears: `<h3 {...FIRST_FOCUS}>`. */
export const FIRST_FOCUS = { "data-first-focus": true, tabIndex: -1 };

/**
 * Marks a message that takes the focus from a control that was disabled meanwhile. Screen readers would miss it,
 * because it appears while a dialog closes.
 */
export const TAKES_FOCUS = { "data-takes-focus": true, tabIndex: -1 };

/**
 * Returns a function that draws on the card. A control that was disabled gets the focus back. If the focused
 * control is gone, the view that replaced it takes the focus.
 */
export function keepCardFocus(card: HTMLElement): (draw: () => void) => void {
  let focused: HTMLElement | null = null;

  function follow(): void {
    const element = document.activeElement as HTMLElement;
    if (isFocusLost()) {
      // If the control can still be used, it was the user who took the focus away.
      if (focused?.isConnected && !focused.matches(":disabled")) focused = null;
    } else if (!element.closest("dialog")) {
      focused = card.contains(element) ? element : null;
    }
  }

  return (draw) => {
    follow();
    draw();
    if (!focused || !isFocusLost()) return;
    const message = card.querySelector<HTMLElement>("[data-takes-focus]");
    (message ?? focused).focus();
    const isWaitedFor = focused.isConnected && focused.ariaBusy === "true";
    if (isFocusLost() && !isWaitedFor) focusCard(card);
  };
}

export function focusCard(card: HTMLElement): void {
  card.querySelector<HTMLElement>("[data-first-focus]")?.focus();
}

/** A dialog that has just closed keeps the focus for a moment. */
function isFocusLost(): boolean {
  const element = document.activeElement!;
  return element === document.body || element.closest("dialog")?.open === false;
}
