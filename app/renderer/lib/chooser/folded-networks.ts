// The networks that the user has collapsed in the switcher. All pages share them.
import type { Chain } from "../../../contract/networks.js";
import { readItem, writeItem } from "../page/page-storage.js";

const COLLAPSED_LS_KEY = "qw.walletMenuCollapsed";

export function isFolded(chain: Chain): boolean {
  return readFolded().includes(chain);
}

export function setFolded(chain: Chain, folds: boolean): void {
  const others = readFolded().filter((other) => other !== chain);
  writeItem(COLLAPSED_LS_KEY, JSON.stringify(folds ? [...others, chain] : others));
}

function readFolded(): unknown[] {
  try {
    const saved: unknown = JSON.parse(readItem(COLLAPSED_LS_KEY));
    return Array.isArray(saved) ? saved : [];
  } catch {
    return [];
  }
}
