// Payment records with real transactions, and coins and histories to go with them.
import type {
  CoinEntry,
  DecodedTx,
  HistoryItem,
  Outpoint,
  PendingRecord,
  TxCache,
} from "../../../../app/main/bitcoin/model.js";
import { encodeTransaction, txidOf } from "../../../../peers/electrum/transaction.js";

/**
 * In milliseconds, and fixed, so that limits can be tested to the millisecond.
 */
export const NOW = 1_800_000_000_000;
export const MINUTE_MS = 60_000;

/** A txid of one repeated digit. */
export const id = (digit: string) => digit.repeat(64);
/**
 * Different digits give different coins; `vout` tells apart the coins of one transaction.
 */
export const coin = (digit: string, vout = 0): Outpoint => ({ txid: id(digit), vout });
/**
 * A version 0 witness program of 20 bytes (40 hex digits), so the digit must be a hexadecimal one.
 */
export const script = (digit: string) => `0014${digit.repeat(40)}`;

/**
 * The default value is just what `makeRecord` spends with one coin: 5,000 + 4,800 + a fee of 200.
 * A height of 0 makes the coin unconfirmed.
 */
export function listedCoin(digit: string, valueSat = 10_000n, height = 100): CoinEntry {
  const key = { address: "", path: "", script: new Uint8Array(), redeemScript: null };
  return { ...coin(digit), ...key, valueSat, height, purpose: 84, account: 0, chain: 0, index: 0 };
}

/** A live payment of 5,000 satoshis to the script "a", a minute old. */
export function makeRecord(coins: string, change: Partial<PendingRecord> = {}): PendingRecord {
  const inputs = [...coins].map((digit) => coin(digit));
  // A changed script goes into the transaction too, so that the hex, the txid and the record still
  // agree.
  const payScript = change.payScript ?? script("a");
  const transaction = {
    version: 2,
    inputs: inputs.map((input) => ({
      ...input,
      script: Buffer.alloc(0),
      sequence: 0xfffffffd,
      witness: [Buffer.from([1])],
    })),
    outputs: [
      { valueSat: 5_000n, script: Buffer.from(payScript, "hex") },
      { valueSat: 4_800n, script: Buffer.from(script("c"), "hex") },
    ],
    lockTime: 0,
  };
  // The txid and hex must come from the same transaction, or `sanitizeRecords` drops the record.
  // `change` is spread last and isn't encoded again: a txid or inputs given there differ from the
  // hex.
  return {
    txid: txidOf(transaction),
    hex: encodeTransaction(transaction).toString("hex"),
    inputs,
    parents: [],
    payScript,
    createdAt: NOW - MINUTE_MS,
    toAddress: "bc1qpayee",
    amountSat: "5000",
    feeSat: "200",
    changeSat: "4800",
    acceptedAt: null,
    wasTaken: false,
    isDropped: false,
    wasConfirmed: false,
    droppedAt: null,
    lastAnswer: null,
    stoppedAt: null,
    stoppedWhy: null,
    recordsError: null,
    givenUpAt: null,
    hidden: false,
    refusedAt: null,
    failedAt: null,
    conflictTxid: null,
    replacedTxid: null,
    paidInsteadSat: null,
    ...change,
  };
}

/** A history whose transactions the session has read, with one confirmation unless told otherwise. */
export function makeHistory(
  entries: { txid: string; confirmations?: number; decoded?: Partial<DecodedTx> }[],
) {
  const txCache: TxCache = new Map();
  const history = entries.map(({ txid, confirmations = 1, decoded }): HistoryItem => {
    // Without `decoded`, a transaction is in the history but not in the cache, as if it hadn't
    // been read yet.
    if (decoded) txCache.set(txid, { inputs: [], outputs: [], ...decoded });
    return { txid, confirmations, height: 100, deltaSat: 0n, direction: "out" };
  });
  return { history, txCache };
}
