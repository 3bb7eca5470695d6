// The veil that hides the blank moment between two pages. The old page fades it in; the new page starts
// covered when a transition was announced, and fades it out.
import { takeItem, writeItem } from "./page-storage.js";

const TRANSITION_KEY = "qw.pageTransition";
/** A little longer than the style sheet's fade, so that the veil is opaque at the end. */
const COVER_MS = 200;

export function announceTransition(): void {
  writeItem(TRANSITION_KEY, "1");
}

export function takeTransition(): boolean {
  return takeItem(TRANSITION_KEY) === "1";
}

export async function coverPage(): Promise<void> {
  if (matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  document.documentElement.classList.add("pageLeaving");
  await new Promise((resolve) => setTimeout(resolve, COVER_MS));
}

/** Shows this page again when the next one didn't load. */
export function uncoverPage(): void {
  document.documentElement.classList.remove("pageLeaving");
  takeTransition();
}

/** The heading above what `explainStuckPage` returns. */
export const STUCK_PAGE_TITLE = "The page could not be opened";

export function explainStuckPage(error: unknown): string {
  const { message } = error as Error;
  return `Try again, and restart the application if that doesn't help. What went wrong: ${message}`;
}

/**
 * Leaves a start page for the one that `request` asks the main process for. Returns whether that worked;
 * if not, the start page is shown again and says why.
 */
export async function leaveStartPage(
  page: string,
  request: () => Promise<unknown>,
): Promise<boolean> {
  const fault = document.getElementById("startFault")!;
  fault.hidden = true;
  announceTransition();
  await coverPage();
  try {
    await request();
    return true;
  } catch (error) {
    console.error(`[${page}]`, error);
    uncoverPage();
    fault.textContent = `${STUCK_PAGE_TITLE}. ${explainStuckPage(error)}`;
    fault.hidden = false;
    return false;
  }
}
