/** Runs `action` once what is on the page now has been painted. */
export function afterPaint(action: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(action));
}
