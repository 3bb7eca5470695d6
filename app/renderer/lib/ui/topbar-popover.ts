// The small menus that drop down from a button. The caller fills them.
import { watchOpenPanel } from "./open-panel.js";

export interface TopbarPopoverOptions {
  button: HTMLElement;
  menuClass?: string;
  ariaLabel?: string;
}

export interface TopbarPopover {
  /** To be filled with elements of the classes `topbarMenuSection` and `topbarMenuItem`. */
  menu: HTMLElement;
  isOpen: () => boolean;
  show: () => void;
  close: () => void;
  toggle: () => void;
  /** Called when the button is removed from the page. */
  remove: () => void;
}

const GAP_PX = 8;
const WINDOW_MARGIN_PX = 12;
const ROWS = ".topbarMenuSection, .topbarMenuItem:enabled";

export function createTopbarPopover(options: TopbarPopoverOptions): TopbarPopover {
  const { button, menuClass = "", ariaLabel = null } = options;
  const menu = document.createElement("div");
  menu.className = `topbarMenu ${menuClass}`.trim();
  menu.role = "menu";
  menu.ariaLabel = ariaLabel;
  menu.hidden = true;
  // Here no scrolling container cuts it off, and it can't be reached behind the unlock prompt or a dialog.
  (button.closest("dialog") ?? document.querySelector("main") ?? document.body).append(menu);
  button.ariaHasPopup = "menu";
  button.ariaExpanded = "false";

  let watch: AbortController | undefined;
  const isOpen = () => !menu.hidden;
  const rows = () =>
    [...menu.querySelectorAll<HTMLElement>(ROWS)].filter((row) => row.checkVisibility());

  function show(): void {
    if (isOpen()) return;
    menu.hidden = false;
    place();
    // Computes the initial style; without it, the menu would appear without its transition.
    menu.getBoundingClientRect();
    menu.classList.add("open");
    button.ariaExpanded = "true";

    watch = new AbortController();
    watch.signal.addEventListener("abort", watchOpenPanel({ button, panel: menu, rows, close }));
    addEventListener("resize", close, { signal: watch.signal });
    addEventListener("blur", close, { signal: watch.signal });
    document.addEventListener("scroll", leaveWithButton, { capture: true, signal: watch.signal });
  }

  /** Places the menu below the button, or above it when there is too little room below. */
  function place(): void {
    const { top, bottom, right } = button.getBoundingClientRect();
    const { clientWidth, clientHeight } = document.documentElement;
    const roomAbove = top - GAP_PX - WINDOW_MARGIN_PX;
    const roomBelow = clientHeight - bottom - GAP_PX - WINDOW_MARGIN_PX;
    menu.style.maxHeight = "";
    const isBelow = menu.offsetHeight <= roomBelow || roomBelow >= roomAbove;
    menu.style.maxHeight = `${Math.floor(isBelow ? roomBelow : roomAbove)}px`;
    menu.style.top = `${Math.round(isBelow ? bottom + GAP_PX : top - GAP_PX - menu.offsetHeight)}px`;
    menu.style.right = `${Math.round(clientWidth - right)}px`;
  }

  function leaveWithButton({ target }: Event): void {
    if ((target as Node).contains(button)) close();
  }

  function close(): void {
    if (!isOpen()) return;
    menu.classList.remove("open");
    menu.hidden = true;
    button.ariaExpanded = "false";
    watch?.abort();
  }

  function remove(): void {
    close();
    menu.remove();
  }

  return { menu, isOpen, show, close, toggle: () => (isOpen() ? close() : show()), remove };
}
