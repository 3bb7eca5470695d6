import type { DepositToken } from "./tokens.js";

/** Why this amount can't be deposited, null when it can. */
export function amountProblem(
  amount: string | number,
  token: Pick<DepositToken, "symbol" | "decimals">,
): string | null {
  throw new Error(`${amount} ${token.symbol} can't be read yet`);
}

/** Exact. Fails for what is no plain decimal number. */
export function toUnits(amount: string | number, decimals: number): bigint {
  throw new Error(`${amount} with ${decimals} decimals can't be read yet`);
}
