// Shows one view of a page at a time, and marks its item in the sidebar.
import { createListeners } from "../listeners.js";
import { createLogger } from "../logger.js";
import { clearRowNotes } from "../settings/settings-note.js";

export interface ViewTraits {
  /** The id of the view's navigation item. */
  item?: string;
  /** Shown while no wallet is open, without the sidebar. */
  isPreWallet?: boolean;
}

/** `views` are given by key. The id of a view's element is its key followed by "View". */
export function createViews<View extends string>(views: Readonly<Record<View, ViewTraits>>) {
  const log = createLogger("ui");
  const listeners = createListeners<[view: View]>("ui");

  function switchView(view: View): void {
    log.info("view →", view);
    const { item, isPreWallet = false } = views[view];
    document.body.classList.toggle("welcomeMode", isPreWallet);
    for (const element of document.querySelectorAll(".view")) {
      element.classList.toggle("hidden", element.id !== `${view}View`);
    }
    markNavigationItem(item);
    // All views scroll in the same element.
    document.querySelector("main")?.scrollTo(0, 0);
    clearRowNotes();
    keepFocusInSight();
    listeners.tell(view);
  }

  return {
    switchView,
    /** The listener is called with each view that is shown, even if it was already on screen. */
    onViewShown: listeners.add,
  };
}

/**
 * Marks the open view's item in the sidebar, and no other. The styles read the same attribute as screen readers; the
 * class is for plug-ins.
 */
export function markNavigationItem(id?: string): void {
  for (const item of document.querySelectorAll(".navItem")) {
    const isOpen = item.id === id;
    item.ariaCurrent = isOpen ? "page" : null;
    item.classList.toggle("active", isOpen);
  }
}

/**
 * The focused element may have disappeared with its view or with the unlock prompt. The view's heading then gets
 * the focus, so that the next Tab leads to the first control and a screen reader says where the user is.
 */
export function keepFocusInSight(): void {
  const focused = document.activeElement;
  if (focused && focused !== document.body && focused.checkVisibility()) return;
  const heading = document.querySelector<HTMLElement>(".view:not(.hidden) h1");
  if (!heading) return;
  heading.tabIndex = -1;
  heading.focus({ preventScroll: true });
}
