// The badge beside the wallet's name in the sidebar: what of the balance isn't free or final yet.
import { $, setText } from "../ui/dom.js";

export interface BalanceBadge {
  text: string;
  /** Say more, as its tooltip. Short ones: the popup is narrow. */
  lines: readonly string[];
  /** Towards the moment when all is free, from 0 to 1. */
  progress?: number;
}

/** Hidden without a `badge`. */
export function showBalanceBadge(name: "Locked" | "Pending", badge: BalanceBadge | null): void {
  const element = $(`sidebar${name}Badge`);
  element.hidden = !badge;
  element.title = badge?.lines.join("\n") ?? "";
  element.ariaLabel = badge?.lines.join(". ") ?? null;
  element.style.setProperty("--progress", String(badge?.progress ?? 0));
  setText($(`sidebar${name}Pct`), badge?.text);
}
