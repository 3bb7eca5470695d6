// Signs a payment exactly as it was planned.
import { setImmediate } from "node:timers/promises";
import { Transaction } from "@scure/btc-signer";
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { addressToScript } from "../keys.js";
import type { CoinEntry, SignedTx, TxPlan } from "../model.js";
import { TxPlanError } from "./error.js";
import { parseRawTx } from "./parse.js";

/** Lets a payment be replaced by one with a higher fee (BIP125). */
const RBF_SEQUENCE = 0xfffffffd;
const FINAL_SEQUENCE = 0xfffffffe;

interface SignRequest {
  plan: TxPlan;
  /** The network of the plan's addresses. */
  networkName: BitcoinNetwork;
  /** Returns the key of a coin's address, which is wiped after use. */
  getPrivateKey: (coin: CoinEntry) => Uint8Array | Promise<Uint8Array>;
  rbf?: boolean;
}

export async function buildAndSign(request: SignRequest): Promise<SignedTx> {
  const { plan, networkName, getPrivateKey, rbf = true } = request;
  const tx = new Transaction({
    // Low-R signatures are a byte shorter and keep the transaction within its planned size: next to SegWit inputs,
    // legacy inputs are a byte longer than on their own.
    lowR: true,
    // A legacy signature doesn't cover the coin's value. But the wallet has read it from the very transaction that
    // the input names, so a server can't have the difference paid to miners.
    allowLegacyWitnessUtxo: true,
  });
  const sequence = rbf ? RBF_SEQUENCE : FINAL_SEQUENCE;
  // Each step goes through all inputs, so hundreds of coins take seconds, and the application must stay
  // responsive.
  for (const { txid, vout, script, valueSat, redeemScript } of plan.inputs) {
    await setImmediate();
    const witnessUtxo = { script, amount: valueSat };
    tx.addInput({
      txid,
      index: vout,
      sequence,
      witnessUtxo,
      ...(redeemScript && { redeemScript }),
    });
  }
  for (const { address, valueSat } of plan.outputs) {
    tx.addOutput({ script: addressToScript(address, networkName), amount: valueSat });
  }
  for (const [index, coin] of plan.inputs.entries()) {
    await setImmediate();
    const privateKey = await getPrivateKey(coin);
    try {
      tx.signIdx(privateKey, index);
    } finally {
      privateKey.fill(0);
    }
    tx.finalizeIdx(index);
  }

  const { hex } = tx;
  const { txid, outputs } = parseRawTx(hex);
  const paidIn = plan.inputs.reduce((sum, { valueSat }) => sum + valueSat, 0n);
  const feeSat = outputs.reduce((rest, { amount }) => rest - amount, paidIn);
  if (feeSat !== plan.feeSat) {
    throw new TxPlanError(
      "fee-mismatch",
      "The transaction would pay a different network fee than the one shown, so it was not sent",
      { plannedFeeSat: plan.feeSat, actualFeeSat: feeSat },
    );
  }
  return { hex, txid, vsize: tx.vsize, feeSat };
}
