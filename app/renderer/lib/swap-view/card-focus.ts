// The keyboard focus on a card whose controls come and go with what it shows.

/** What a view of the card names as the place where the keyboard goes on: `<h3 {...FIRST_FOCUS}>`. */
export const FIRST_FOCUS = { "data-first-focus": true, tabIndex: -1 };

/**
 * Answers how to draw on the card. A control that was disabled gets the focus back, and what takes the place of one
 * that is gone takes its focus as well.
 */
export function keepCardFocus(card: HTMLElement): (draw: () => void) => void {
  let focused: HTMLElement | null = null;

  function follow(): void {
    const element = document.activeElement as HTMLElement;
    if (isFocusLost()) {
      // Only the user takes the focus from what can be used.
      if (focused?.isConnected && !focused.matches(":disabled")) focused = null;
    } else if (!element.closest("dialog")) {
      focused = card.contains(element) ? element : null;
    }
  }

  return (draw) => {
    follow();
    draw();
    if (!focused || !isFocusLost()) return;
    focused.focus();
    const isWaitedFor = focused.isConnected && focused.ariaBusy === "true";
    if (isFocusLost() && !isWaitedFor) focusCard(card);
  };
}

export function focusCard(card: HTMLElement): void {
  card.querySelector<HTMLElement>("[data-first-focus]")?.focus();
}

/** A dialog that has just closed still has it for a moment. */
function isFocusLost(): boolean {
  const element = document.activeElement!;
  return element === document.body || element.closest("dialog")?.open === false;
}
