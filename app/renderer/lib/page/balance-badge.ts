// The badge beside the wallet's name in the sidebar: the part of the balance that isn't spendable or final yet.
import { $, setText } from "../ui/dom.js";

export interface BalanceBadge {
  text: string;
  /** The tooltip's lines. Keep them short: the popup is narrow. */
  lines: readonly string[];
  /** How close the funds are to being spendable, from 0 to 1. */
  progress?: number;
}

/** Hides the badge when `badge` is null. */
export function showBalanceBadge(name: "Locked" | "Pending", badge: BalanceBadge | null): void {
  const element = $(`sidebar${name}Badge`);
  element.hidden = !badge;
  element.title = badge?.lines.join("\n") ?? "";
  element.ariaLabel = badge?.lines.join(". ") ?? null;
  element.style.setProperty("--progress", String(badge?.progress ?? 0));
  setText($(`sidebar${name}Pct`), badge?.text);
}
