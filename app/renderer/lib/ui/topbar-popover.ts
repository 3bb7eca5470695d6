// The small menus that drop down under a button. What they hold is the caller's.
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
}

const GAP_PX = 8;
const ROWS = ".topbarMenuSection, .topbarMenuItem:enabled";

export function createTopbarPopover(options: TopbarPopoverOptions): TopbarPopover {
  const { button, menuClass = "", ariaLabel = null } = options;
  const menu = document.createElement("div");
  menu.className = `topbarMenu ${menuClass}`.trim();
  menu.role = "menu";
  menu.ariaLabel = ariaLabel;
  menu.hidden = true;
  // Here no scrolling container cuts it off.
  document.body.append(menu);

  let watch: AbortController | undefined;
  const isOpen = () => !menu.hidden;
  const rows = () =>
    [...menu.querySelectorAll<HTMLElement>(ROWS)].filter((row) => row.checkVisibility());

  function show(): void {
    if (isOpen()) return;
    const { bottom, right } = button.getBoundingClientRect();
    menu.style.top = `${Math.round(bottom + GAP_PX)}px`;
    menu.style.right = `${Math.round(document.documentElement.clientWidth - right)}px`;
    menu.hidden = false;
    // Without a style to start from it would be there at once.
    menu.getBoundingClientRect();
    menu.classList.add("open");
    button.ariaExpanded = "true";

    watch = new AbortController();
    watch.signal.addEventListener("abort", watchOpenPanel({ button, panel: menu, rows, close }));
    addEventListener("resize", close, { signal: watch.signal });
    addEventListener("blur", close, { signal: watch.signal });
  }

  function close(): void {
    if (!isOpen()) return;
    menu.classList.remove("open");
    menu.hidden = true;
    button.ariaExpanded = "false";
    watch?.abort();
  }

  return { menu, isOpen, show, close, toggle: () => (isOpen() ? close() : show()) };
}
