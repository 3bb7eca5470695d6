/** Closes the page's open dropdown panels, so that only the one about to open is. */
export function closeAllAssetDropdownsExcept(keepPanel?: Element): void {
  // Looked up each time: pickers are rebuilt, and a remembered panel may be gone.
  for (const panel of document.querySelectorAll<HTMLElement>(".assetDropdownPanel.open")) {
    if (panel === keepPanel) continue;
    panel.hidden = true;
    panel.classList.remove("open");
    const trigger = panel.parentElement?.querySelector(".assetDropdownTrigger");
    trigger?.setAttribute("aria-expanded", "false");
  }
}
