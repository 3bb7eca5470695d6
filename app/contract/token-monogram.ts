// Replaces the image of a token that has none, in the same colour wherever it is drawn.
import type { Monogram } from "./records/ethereum.js";

export function tokenMonogram(symbol: string, address: string): Monogram {
  const [letter = "?"] = symbol.trim().toUpperCase();
  let hash = 0;
  for (const unit of (address || symbol).toLowerCase().split("")) {
    hash = (Math.imul(hash, 31) + unit.charCodeAt(0)) >>> 0;
  }
  return { letter, hue: hash % 360 };
}
