// What pending transactions will still take, which the chain's balance includes until they are mined. Without
// this, the nodes would refuse a second payment for lack of funds.
import { formatUnits, isDecimals, weiToEth } from "../amounts.js";
import { fetchBalances, type TokenBalances } from "../balances.js";
import type { PendingTx } from "../model.js";
import { isMined, isWaiting, ownRecords } from "../pending/record.js";
import { TxPlanError } from "../plan/error.js";
import type { EthereumSession } from "../session.js";

export interface Reservations {
  ethWei: bigint;
  /** Keyed by the token's address in lower case. */
  tokens: Map<string, bigint>;
}

interface Funds extends Pick<TokenBalances, "ethWei" | "tokens"> {
  /** What pending transactions will still take of them. */
  reserved: Reservations;
}

/** The active account's funds. */
export async function readFunds(
  { manager, payload, address, accountIndex }: EthereumSession,
  tokenAddresses: readonly string[] = [],
): Promise<Funds> {
  const account = { payload, address, accountIndex };
  // Looked up before the balances, so that no payment can be missing from both.
  const waiting = ownRecords(account).filter(isWaiting);
  const read = { owner: address, tokenAddresses };
  const { ethWei, tokens, blockNumber } = await fetchBalances(manager.request, read);
  // The endpoint that gave the balances can be a block behind those that have confirmed a payment.
  const missed = sumUp(ownRecords(account).filter((record) => isMinedAfter(record, blockNumber)));
  const left = [...tokens].map(([token, balance]) => {
    const spent = missed.tokens.get(token) ?? 0n;
    return [token, balance === null ? null : minusReserved(balance, spent)] as const;
  });
  return {
    ethWei: minusReserved(ethWei, missed.ethWei),
    tokens: new Map(left),
    reserved: sumUp(waiting.filter((record) => !isMined(record))),
  };
}

/** What the active account's transactions will still take from balances that were read at this block. */
export function countPending(session: EthereumSession, blockNumber: number): Reservations {
  const isIncluded = (record: PendingTx) => isWaiting(record) || isMinedAfter(record, blockNumber);
  return sumUp(ownRecords(session).filter(isIncluded));
}

function isMinedAfter(record: PendingTx, blockNumber: number): boolean {
  return isMined(record) && (record.blockNumber ?? 0) > blockNumber;
}

/** What the transactions take from the account, or have taken if a block holds them. */
function sumUp(records: readonly PendingTx[]): Reservations {
  const reserved: Reservations = { ethWei: 0n, tokens: new Map() };
  for (const record of records) {
    let feeWei: bigint;
    let amount: bigint;
    try {
      feeWei = BigInt(record.feeWei ?? record.maxCostWei ?? 0);
      amount = BigInt(record.status === "failed" ? 0 : (record.amountAtomic ?? 0));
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
