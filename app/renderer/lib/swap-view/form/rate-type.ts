// Whether the user wants rates that are locked, or rates that follow the market. Each page remembers its own
// choice.
import type { Chain } from "../../../../contract/networks.js";
import type { SwapRateType } from "../../../../contract/records/swap.js";
import { readItem, writeItem } from "../../page/page-storage.js";

export function readRateType(chain: Chain): SwapRateType {
  const stored = readItem(storageKey(chain));
  if (stored === "fixed" || stored === "float") return stored;
  // The stablecoin's bridge, which pays out on Zano, has no fixed rates.
  return chain === "zano" ? "float" : "fixed";
}

export function saveRateType(chain: Chain, rateType: SwapRateType): void {
  writeItem(storageKey(chain), rateType);
}

/** Zano's page was the first with swaps, so its key names no network. */
function storageKey(chain: Chain): string {
  return chain === "zano" ? "qw_swap_rate_type_v1" : `qw_${chain}_swap_rate_type_v1`;
}
