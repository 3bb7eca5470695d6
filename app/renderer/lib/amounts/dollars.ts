// Formats dollars for display. They pass through floating point, so never use them for amounts to send.

function formatter(options: Intl.NumberFormatOptions): (value: number) => string {
  const format = new Intl.NumberFormat("en-US", options);
  return (value) => format.format(value);
}

const wholeNumber = formatter({ maximumFractionDigits: 0 });
const twoDecimals = formatter({ minimumFractionDigits: 2, maximumFractionDigits: 2 });
const smallNumber = formatter({ minimumFractionDigits: 4, maximumFractionDigits: 6 });

interface UsdStyle {
  /** "" if "qUSD" is shown beside the figure. */
  sign?: "$" | "";
  /** Whether the figure depends on a market price. */
  isRough?: boolean;
}

/** "$1,234.50" or "≈ $1,234.50". Less than a cent is "< $0.01": a small amount never shows as 0. */
export function formatUsd(dollars: number, { sign = "$", isRough = false }: UsdStyle = {}): string {
  if (dollars > 0 && dollars < 0.01) return `< ${sign}0.01`;
  return `${isRough ? "≈ " : ""}${sign}${twoDecimals(dollars)}`;
}

/** An amount's value, such as "≈ $1,234.50", or "" without a price: unknown isn't zero. */
export function approxWorth(atomic: bigint, decimalPoint: number, priceUsd: number | null): string {
  return priceUsd ? formatUsd(atomicToUsd(atomic, decimalPoint, priceUsd), { isRough: true }) : "";
}

export function atomicToUsd(atomic: bigint, decimalPoint: number, priceUsd: number): number {
  return (Number(atomic) / 10 ** decimalPoint) * priceUsd;
}

/** Returns null if there is no price. */
export function formatSpotPrice(price: number): string | null {
  if (!Number.isFinite(price) || price <= 0) return null;
  if (price >= 1000) return `$${wholeNumber(price)}`;
  return `$${price >= 1 ? twoDecimals(price) : smallNumber(price)}`;
}

/** With cents, and more decimals below a dollar. */
export function formatPrice(price: number): string {
  if (price < 0.01) return `$${price.toLocaleString("en-US", { maximumSignificantDigits: 2 })}`;
  const maximumFractionDigits = price < 1 ? 4 : 2;
  return `$${price.toLocaleString("en-US", { minimumFractionDigits: 2, maximumFractionDigits })}`;
}

/** "≈ $2.00 · 1 BTC = $60,123.00", for the confirmation of a payment. */
export function withRate(worth: string, ticker: string, priceUsd: number | null): string {
  return worth && priceUsd ? `${worth} · 1 ${ticker} = ${formatPrice(priceUsd)}` : worth;
}
