// Rounds amounts to what a coin or the bridge can carry. Floating-point error in a computed amount mustn't move
// it a whole step.

export const QUSD_DECIMALS = 4;
/** The decimals of USDT and USDC on Ethereum. */
export const STABLECOIN_DECIMALS = 6;

const GRID_TOLERANCE = 0.000001;

export function roundUpTo(amount: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.ceil(amount * factor - GRID_TOLERANCE) / factor;
}

export function roundDownTo(amount: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.floor(amount * factor + GRID_TOLERANCE) / factor;
}

export function roundUpQusd(amount: number): number {
  return roundUpTo(amount, QUSD_DECIMALS);
}

/** Without trailing zeros: "12.5", "3". */
export function fmtAmount(amount: number, decimals: number): string {
  const format = { maximumFractionDigits: decimals, useGrouping: false };
  return new Intl.NumberFormat("en-US", format).format(amount);
}
