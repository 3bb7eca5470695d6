// Signs a payment exactly as it was planned, after checking every coin against its transaction.
import { setImmediate } from "node:timers/promises";
import { Transaction } from "@scure/btc-signer";
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { addressToScript } from "../keys.js";
import type { CoinEntry, SignedTx, TxPlan } from "../model.js";
import { outpointKey } from "./coin.js";
import { TxPlanError } from "./error.js";
import { parseRawTx } from "./parse.js";
import { type GetPrevTxHex, proveCoins, type ProvenCoin } from "./prove-coins.js";
import { inputTypeForPurpose } from "./sizes.js";

/** Lets a payment be replaced by one with a higher fee (BIP125). */
const RBF_SEQUENCE = 0xfffffffd;
const FINAL_SEQUENCE = 0xfffffffe;

interface SignRequest {
  plan: TxPlan;
  /** The network of the plan's addresses. */
  networkName: BitcoinNetwork;
  /** Returns the key of a coin's address, which is wiped after use. */
  getPrivateKey: (coin: CoinEntry) => Uint8Array | Promise<Uint8Array>;
  getPrevTxHex: GetPrevTxHex;
  rbf?: boolean;
}

export async function buildAndSign(request: SignRequest): Promise<SignedTx> {
  const { plan, networkName, getPrivateKey, getPrevTxHex, rbf = true } = request;
  const coins = plan.inputs.map((coin) => ({ ...coin, txid: coin.txid.toLowerCase() }));
  if (new Set(coins.map(outpointKey)).size !== coins.length) {
    throw new TxPlanError("duplicate-input", "The server listed one of this wallet's coins twice");
  }
  const proven = await proveCoins(coins, getPrevTxHex);

  // Low-R signatures are a byte shorter and keep the transaction within its planned size: next to SegWit inputs,
  // legacy inputs are a byte longer than on their own.
  const tx = new Transaction({ lowR: true });
  const sequence = rbf ? RBF_SEQUENCE : FINAL_SEQUENCE;
  // Each step goes through all inputs, so hundreds of coins take seconds, and the application must stay
  // responsive.
  for (const input of proven) {
    await setImmediate();
    tx.addInput({ ...inputFields(input), sequence });
  }
  for (const { address, valueSat } of plan.outputs) {
    tx.addOutput({ script: addressToScript(address, networkName), amount: valueSat });
  }
  for (const [index, coin] of coins.entries()) {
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
  const paidIn = proven.reduce((sum, { amountSat }) => sum + amountSat, 0n);
  const feeSat = outputs.reduce((rest, { amount }) => rest - amount, paidIn);
  if (feeSat !== plan.feeSat) {
    throw new TxPlanError(
      "fee-mismatch",
      "The transaction would pay a different network fee than the one shown, so it was not sent",
      { plannedFeeSat: plan.feeSat, actualFeeSat: feeSat },
    );
  }
  return { hex, txid, vsize: tx.vsize, feeSat, fundings: fundingsOf(proven) };
}

/** A legacy signature doesn't cover the coin's value, so such an input carries the whole funding transaction. */
function inputFields({ coin, funding, amountSat, script }: ProvenCoin) {
  const outpoint = { txid: coin.txid, index: coin.vout };
  const witnessUtxo = { script, amount: amountSat };
  switch (inputTypeForPurpose(coin.purpose)) {
    case "pkh":
      return { ...outpoint, nonWitnessUtxo: funding.bytes };
    case "wpkh":
      return { ...outpoint, witnessUtxo };
    case "sh-wpkh":
      if (!coin.redeemScript) {
        throw new TxPlanError("bad-input", "Nested segwit input is missing its redeem script");
      }
      return { ...outpoint, witnessUtxo, redeemScript: coin.redeemScript };
  }
}

function fundingsOf(proven: readonly ProvenCoin[]): SignedTx["fundings"] {
  const fundings = new Set(proven.map(({ funding }) => funding));
  return [...fundings].map(({ txid, inputs }) => ({ txid, inputs }));
}
