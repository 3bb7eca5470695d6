// Icons of coins that aren't bundled with the application.
import { createLogger } from "../logger.js";

const log = createLogger("zavar");
/** Null for a coin without any icon. */
const icons = new Map<string, string | null>();

/** Coins that the icon source lists under another name. */
const OTHER_NAMES: Partial<Record<string, string>> = { POL: "matic", CBBTC: "btc" };

/** A data URL, or null if there is no icon. */
export async function getCoinIcon(symbol: string): Promise<string | null> {
  const key = logoKeyFor(symbol);
  if (!key) return null;
  const known = icons.get(key);
  if (known !== undefined) return known;
  try {
    const answer = await zano.zavarCoinIcon({ key });
    const icon = answer.ok ? answer.dataUrl : null;
    icons.set(key, icon);
    return icon;
  } catch (error) {
    log.warn(`coin icon fetch failed for ${key}`, error);
    return null;
  }
}

/** A token has the icon of its coin on every network: "USDC_ETH" has that of USDC. */
function logoKeyFor(symbol: string): string {
  const name = symbol.toUpperCase();
  return (
    OTHER_NAMES[name] ??
    name
      .replace(/_.*/, "")
      .toLowerCase()
      .replace(/[^a-z0-9]/g, "")
  );
}
