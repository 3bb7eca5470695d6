// The small window that shows while the application starts, and while it takes a moment to close.
import { resolveEffective, THEME_KEY } from "../lib/page/theme.js";

try {
  document.documentElement.dataset.theme = resolveEffective(localStorage.getItem(THEME_KEY));
} catch {
  // Without page storage the splash keeps its dark palette.
}

document.addEventListener("DOMContentLoaded", () => {
  const isClosing = new URLSearchParams(location.search).get("mode") === "closing";
  if (isClosing) document.getElementById("title")!.textContent = "Closing wallet…";
});
