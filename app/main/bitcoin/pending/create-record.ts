// Creates the record of a payment, which is saved after signing and before the bytes leave.
import type { PendingRecord, SignedTx, TxPlan } from "../model.js";
import { isConfirmedCoin } from "../tx/coin.js";
import { parseRawTx } from "../tx/parse.js";
import { sanitizeParents } from "./parents.js";

interface NewRecord {
  built: SignedTx;
  plan: TxPlan;
  toAddress: string;
  now: number;
}

export function createRecord({ built, plan, toAddress, now }: NewRecord): PendingRecord {
  const { inputs, outputs } = parseRawTx(built.hex);
  return {
    txid: built.txid,
    hex: built.hex,
    inputs,
    parents: parentsOf(plan, built.fundings),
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

function parentsOf({ inputs }: TxPlan, fundings: SignedTx["fundings"]): PendingRecord["parents"] {
  return sanitizeParents(
    fundings.map(({ txid, inputs: spends }) => ({ txid, spends })),
    inputs.filter((coin) => !isConfirmedCoin(coin)),
  );
}
