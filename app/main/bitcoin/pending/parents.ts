// The transactions that a payment's unconfirmed coins come from. If one of them is replaced, its coin never
// comes into being and the payment can't be made. The same holds for the wallet's own payments before it.
import type { Outpoint, PendingRecord } from "../model.js";
import { NO_COIN_TXID } from "../raw-transaction.js";

type Parents = PendingRecord["parents"];

/**
 * A replacement spends at least one of the same coins, nearly always the first, so it's enough to keep the
 * first ones.
 */
const MAX_PARENTS = 50;
const MAX_PARENT_COINS = 100;
const TXID_RE = /^[0-9a-f]{64}$/;

export function isTxid(value: unknown): value is string {
  return typeof value === "string" && TXID_RE.test(value);
}

export function sanitizeParents(raw: unknown, inputs: readonly Outpoint[]): Parents {
  if (!Array.isArray(raw)) return [];
  const wanted = new Set(inputs.map(({ txid }) => txid));
  const parents: Parents = [];
  for (const entry of raw as unknown[]) {
    if (parents.length === MAX_PARENTS) break;
    const { txid, spends } = (entry ?? {}) as Record<string, unknown>;
    if (typeof txid !== "string" || !wanted.has(txid) || !Array.isArray(spends)) continue;
    const coins = (spends as unknown[]).filter(isCoin).slice(0, MAX_PARENT_COINS);
    if (!coins.length) continue;
    parents.push({ txid, spends: coins.map(({ txid, vout }) => ({ txid, vout })) });
    wanted.delete(txid);
  }
  return parents;
}

function isCoin(value: unknown): value is Outpoint {
  const { txid, vout } = (value ?? {}) as Record<string, unknown>;
  return isTxid(txid) && txid !== NO_COIN_TXID && Number.isSafeInteger(vout) && Number(vout) >= 0;
}
