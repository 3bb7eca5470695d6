// What pending transactions will still take, which the chain's balance includes until they are mined. Without
// this, the nodes would refuse a second payment for lack of funds.
import { formatUnits, isDecimals, weiToEth } from "../amounts.js";
import { isWaiting, ownRecords } from "../pending/record.js";
import { TxPlanError } from "../plan/error.js";
import type { EthereumSession } from "../session.js";

export interface Reservations {
  ethWei: bigint;
  /** Keyed by the token's address in lower case. */
  tokens: Map<string, bigint>;
}

/** Covers the active account. */
export function pendingReservations(session: EthereumSession): Reservations {
  const reserved: Reservations = { ethWei: 0n, tokens: new Map() };
  for (const record of ownRecords(session).filter(isWaiting)) {
    let feeWei: bigint;
    let amount: bigint;
    try {
      feeWei = BigInt(record.maxCostWei ?? 0);
      amount = BigInt(record.amountAtomic ?? 0);
    } catch {
      // A damaged record must not stop the user from paying.
      continue;
    }
    reserved.ethWei += feeWei;
    const token = record.contractAddress?.toLowerCase();
    if (token) reserved.tokens.set(token, (reserved.tokens.get(token) ?? 0n) + amount);
    else if (record.kind !== "token") reserved.ethWei += amount;
  }
  return reserved;
}

export function minusReserved(balance: bigint, reserved: bigint): bigint {
  return balance > reserved ? balance - reserved : 0n;
}

/** Names the real cause, since the balance that the user sees is plainly high enough. */
export function explainReservation(
  error: unknown,
  {
    reservedWei,
    reservedTokenAtomic = 0n,
    token,
  }: {
    reservedWei: bigint;
    reservedTokenAtomic?: bigint;
    token?: { symbol: string; decimals: number };
  },
): unknown {
  if (!(error instanceof TxPlanError)) return error;
  const explain = (amount: string, details: Record<string, string>) => {
    error.message += ` — ${amount} is reserved by a pending transaction that has not confirmed yet`;
    return Object.assign(error, details);
  };
  const { code } = error;
  const lacksEther = code === "insufficient-funds" || code === "insufficient-eth-for-gas";
  if (lacksEther && reservedWei > 0n) {
    return explain(`${weiToEth(reservedWei)} ETH`, { reservedWei: String(reservedWei) });
  }
  if (code === "insufficient-token-funds" && reservedTokenAtomic > 0n) {
    const decimals = isDecimals(token?.decimals) ? token.decimals : 18;
    const amount = formatUnits(reservedTokenAtomic, decimals);
    return explain(`${amount} ${token?.symbol || "tokens"}`, {
      reservedAtomic: String(reservedTokenAtomic),
    });
  }
  return error;
}
