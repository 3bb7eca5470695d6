// Creates the record of a payment, which is saved after signing and before the bytes leave.
import type { PendingRecord, SignedTx, TxCache, TxPlan } from "../model.js";
import { isConfirmedCoin } from "../tx/coin.js";
import { parseRawTx } from "../tx/parse.js";
import { coinsNeeded } from "./coins.js";
import { sanitizeParents } from "./parents.js";

interface NewRecord {
  built: SignedTx;
  plan: TxPlan;
  toAddress: string;
  now: number;
  txCache: TxCache;
  /** The wallet's earlier payments, whose change this one may spend. */
  earlier: readonly PendingRecord[];
}

export function createRecord(payment: NewRecord): PendingRecord {
  const { built, plan, toAddress, now } = payment;
  const { inputs, outputs } = parseRawTx(built.hex);
  return {
    txid: built.txid,
    hex: built.hex,
    inputs,
    parents: parentsOf(payment),
    // The payee comes first in every payment that the wallet makes.
    payScript: Buffer.from(outputs[0]?.script ?? []).toString("hex"),
    createdAt: now,
    toAddress,
    amountSat: String(plan.amountSat),
    feeSat: String(plan.feeSat),
    changeSat: String(plan.changeSat),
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
  };
}

function parentsOf({ plan, txCache, earlier }: NewRecord): PendingRecord["parents"] {
  const unconfirmed = plan.inputs.filter((coin) => !isConfirmedCoin(coin));
  const parents = unconfirmed.map(({ txid }) => {
    const own = earlier.find((record) => record.txid === txid);
    return { txid, spends: own ? coinsNeeded(own) : txCache.get(txid)?.inputs };
  });
  return sanitizeParents(parents, unconfirmed);
}
