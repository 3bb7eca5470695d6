// Creates the record of a payment, which is saved after signing and before the bytes leave.
import type { PendingRecord, SignedTx, TxCache, TxPlan } from "../model.js";
import { isConfirmedCoin } from "../tx/coin.js";
import { parseRawTx } from "../tx/parse.js";
import { sanitizeParents } from "./parents.js";

interface NewRecord {
  built: SignedTx;
  plan: TxPlan;
  toAddress: string;
  now: number;
  txCache: TxCache;
}

export function createRecord({ built, plan, toAddress, now, txCache }: NewRecord): PendingRecord {
  const { inputs, outputs } = parseRawTx(built.hex);
  return {
    txid: built.txid,
    hex: built.hex,
    inputs,
    parents: parentsOf(plan, txCache),
    // The payee comes first in every payment that the wallet makes.
    payScript: Buffer.from(outputs[0]?.script ?? []).toString("hex"),
    createdAt: now,
    toAddress,
    amountSat: String(plan.amountSat),
    feeSat: String(plan.feeSat),
    changeSat: String(plan.changeSat),
    acceptedAt: null,
    wasInBlock: false,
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
  };
}

function parentsOf({ inputs }: TxPlan, txCache: TxCache): PendingRecord["parents"] {
  const unconfirmed = inputs.filter((coin) => !isConfirmedCoin(coin));
  const parents = unconfirmed.map(({ txid }) => ({ txid, spends: txCache.get(txid)?.inputs }));
  return sanitizeParents(parents, unconfirmed);
}
