// Shows a shortened address in full beside it, on hover and on keyboard focus. Replaces the
// browser's own tooltip, which appears late and can't be read in one piece.

export interface AddressTipOptions {
  /** The list row that contains the address. It shows the tip when it is focused. */
  row?: HTMLElement | null;
}

const SHOW_DELAY_MS = 350;
/** Longer addresses are broken into lines of equal length. */
const MAX_LINE_CHARS = 56;
const GAP_PX = 8;
const EDGE_PX = 8;
const TIP_ID = "addressTip";
const MARKED = "[data-full-address]";

const rowOf = new WeakMap<Element, HTMLElement>();
const addressIn = new WeakMap<Element, HTMLElement>();
let tip: HTMLElement | undefined;
/** The address that the tip shows, or is about to show. */
let anchor: HTMLElement | null = null;
/** The element whose focus brought up the tip. */
let focused: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
/** Notices when the address disappears, for whatever reason. */
let watcher: MutationObserver | undefined;

/** Marks `element`, which shows `address` shortened. An empty address removes the mark. */
export function setAddressTip(
  element: HTMLElement,
  address: string,
  { row }: AddressTipOptions = {},
): void {
  if (element === anchor) hide();
  const text = address.trim();
  if (!text) {
    element.removeAttribute("data-full-address");
    element.removeAttribute("aria-description");
    return;
  }
  element.dataset.fullAddress = text;
  element.setAttribute("aria-description", text);
  element.removeAttribute("title");
  if (row) {
    rowOf.set(element, row);
    addressIn.set(row, element);
  }
  if (!watcher) listen();
}

function hide(): void {
  clearTimeout(timer);
  watcher?.disconnect();
  if (focused?.getAttribute("aria-describedby") === TIP_ID) {
    focused.removeAttribute("aria-describedby");
  }
  anchor = null;
  focused = null;
  tip?.hidePopover();
}

function listen(): void {
  watcher = new MutationObserver(hideWithAnchor);
  document.addEventListener("pointerover", onPointerOver);
  document.addEventListener("pointerout", onPointerOut);
  document.addEventListener("focusin", onFocusIn);
  document.addEventListener("focusout", ({ target }) => {
    if (target === focused) hide();
  });
  addEventListener("pointerdown", hide, true);
  addEventListener("resize", hide);
  addEventListener("blur", hide);
  const onKey = ({ key }: KeyboardEvent) => {
    if (key === "Escape") hide();
  };
  addEventListener("keydown", onKey, true);
  // A row that gets the focus may scroll into view before its tip shows.
  const onScroll = () => {
    if (tip?.matches(":popover-open")) hide();
  };
  addEventListener("scroll", onScroll, true);
}

function hideWithAnchor(): void {
  if (!anchor?.checkVisibility()) hide();
}

function onPointerOver({ target }: PointerEvent): void {
  const address = (target as Element).closest<HTMLElement>(MARKED);
  if (address && address !== anchor) showSoon(address);
}

function showSoon(address: HTMLElement, cause: HTMLElement | null = null): void {
  hide();
  const text = address.dataset.fullAddress!;
  const lines = Math.ceil(text.length / MAX_LINE_CHARS);
  const popup = (tip ??= createTip());
  popup.textContent = text;
  // Half a character more, so that rounding never breaks a line early.
  popup.style.width = `${Math.ceil(text.length / lines) + 0.5}ch`;

  anchor = address;
  focused = cause;
  // Set at once, so that screen readers read it out with the row that has just been focused.
  if (!cause?.hasAttribute("aria-describedby")) cause?.setAttribute("aria-describedby", TIP_ID);
  timer = setTimeout(() => {
    if (!address.checkVisibility()) return hide();
    popup.showPopover();
    place(popup, address);
    watcher?.observe(document.body, {
      attributeFilter: ["hidden", "class", "style", "open"],
      childList: true,
      subtree: true,
    });
  }, SHOW_DELAY_MS);
}

function createTip(): HTMLElement {
  const popup = document.createElement("div");
  popup.id = TIP_ID;
  popup.className = TIP_ID;
  popup.popover = "manual";
  popup.role = "tooltip";
  document.body.append(popup);
  return popup;
}

/** Places the tip above the address, or below it if there is no room. */
function place(popup: HTMLElement, address: HTMLElement): void {
  const box = address.getBoundingClientRect();
  const contents = document.createRange();
  contents.selectNodeContents(address);
  // A block element can be wider than its text.
  const text = contents.getBoundingClientRect().width ? contents.getBoundingClientRect() : box;
  const center = (Math.max(box.left, text.left) + Math.min(box.right, text.right)) / 2;
  const row = rowOf.get(address);
  const keptClear = row?.contains(address) ? row.getBoundingClientRect() : box;

  const { width, height } = popup.getBoundingClientRect();
  const above = keptClear.top - GAP_PX - height;
  const isAbove = above >= EDGE_PX;
  const rightmost = document.documentElement.clientWidth - EDGE_PX - width;
  const left = Math.max(EDGE_PX, Math.min(center - width / 2, rightmost));
  popup.style.top = `${Math.round(isAbove ? above : keptClear.bottom + GAP_PX)}px`;
  popup.style.left = `${Math.round(left)}px`;
  popup.dataset.side = isAbove ? "top" : "bottom";
}

function onPointerOut({ target, relatedTarget }: PointerEvent): void {
  if (!anchor || focused) return;
  if (anchor.contains(target as Node) && !anchor.contains(relatedTarget as Node | null)) hide();
}

function onFocusIn({ target }: FocusEvent): void {
  const element = target as HTMLElement;
  if (!element.matches(":focus-visible")) return;
  const address = element.closest<HTMLElement>(MARKED) ?? addressIn.get(element);
  if (address?.isConnected && address.matches(MARKED)) showSoon(address, element);
}
