// Dollars and balances in short: for a glance, never for what is sent.

function formatter(options: Intl.NumberFormatOptions): (value: number) => string {
  const format = new Intl.NumberFormat("en-US", options);
  return (value) => format.format(value);
}

const wholeNumber = formatter({ maximumFractionDigits: 0 });
const twoDecimals = formatter({ minimumFractionDigits: 2, maximumFractionDigits: 2 });
const smallNumber = formatter({ minimumFractionDigits: 4, maximumFractionDigits: 6 });

export function formatTokenAmount(value: number): string {
  return Number.isFinite(value) ? twoDecimals(value) : "0.00";
}

export function formatUsd(value: number): string {
  return `$${formatTokenAmount(value)}`;
}

/** Null where there is no price. */
export function formatSpotPrice(price: number): string | null {
  if (!Number.isFinite(price) || price <= 0) return null;
  if (price >= 1000) return `$${wholeNumber(price)}`;
  return `$${price >= 1 ? twoDecimals(price) : smallNumber(price)}`;
}

/** To the cent, and finer below a dollar. */
export function formatPrice(price: number): string {
  if (price < 0.01) return `$${price.toLocaleString("en-US", { maximumSignificantDigits: 2 })}`;
  const maximumFractionDigits = price < 1 ? 4 : 2;
  return `$${price.toLocaleString("en-US", { minimumFractionDigits: 2, maximumFractionDigits })}`;
}

/** "≈ $2.00 · 1 BTC = $60,123.00", for the last look before a payment. */
export function withRate(worth: string, ticker: string, priceUsd: number | null): string {
  return worth && priceUsd ? `${worth} · 1 ${ticker} = ${formatPrice(priceUsd)}` : worth;
}
