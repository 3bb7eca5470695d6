// Keeps the page behind a dialog from scrolling. Hiding its overflow would do that too, but would also
// scroll the page back to the top.

let pinnedAt: number | null = null;

/** Called once by every page. */
export function initDialogScrollLock(): void {
  update();
  // Notices every way in which a dialog can open or close, before the next frame is painted.
  new MutationObserver(update).observe(document, {
    attributeFilter: ["open", "class"],
    childList: true,
    subtree: true,
  });
}

function update(): void {
  const isCovered = document.querySelector("dialog[open], .overlay:not(.hidden)") !== null;
  if (isCovered && pinnedAt === null) pin();
  if (!isCovered && pinnedAt !== null) unpin(pinnedAt);
}

function pin(): void {
  pinnedAt = scrollY;
  const top = `${-pinnedAt}px`;
  Object.assign(document.body.style, {
    position: "fixed",
    top,
    left: "0",
    right: "0",
    width: "100%",
  });
}

function unpin(offset: number): void {
  pinnedAt = null;
  Object.assign(document.body.style, { position: "", top: "", left: "", right: "", width: "" });
  scrollTo({ top: offset, behavior: "instant" });
}
