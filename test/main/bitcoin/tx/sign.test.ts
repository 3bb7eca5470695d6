import assert from "node:assert/strict";
import { test } from "node:test";
import { Transaction } from "@scure/btc-signer";
import type { CoinEntry, TxPlan } from "../../../../app/main/bitcoin/model.js";
import { planTransaction } from "../../../../app/main/bitcoin/tx/plan.js";
import { buildAndSign } from "../../../../app/main/bitcoin/tx/sign.js";
import { judgeInput } from "../../../../peers/electrum/signatures.js";
import { decodeTransaction, txidOf, virtualSize } from "../../../../peers/electrum/transaction.js";
import { keyOf, makeCoins, networkName, ownAddress } from "./support.js";

const payee = ownAddress(44, 90).address;
const changeAddress = ownAddress(84, 0, 1).address;

/** A payment that spends all of these coins. */
function planOf(coins: CoinEntry[]): TxPlan {
  return planTransaction({
    utxos: coins,
    targetAddress: payee,
    amountSat: 40_000n,
    feeRateSatPerVb: 1.1,
    changeAddress,
    networkName,
    mustInclude: coins,
  });
}

test("signs a payment from all three types of address as every node expects it", async () => {
  const choices = ([84, 49, 44, 44, 44, 44] as const).map((purpose) => ({ purpose }));
  const coins = makeCoins(choices);
  const plan = planOf(coins);
  const keys: Uint8Array[] = [];
  const getPrivateKey = (coin: CoinEntry) => {
    const key = keyOf(coin);
    keys.push(key);
    return key;
  };
  const signed = await buildAndSign({ plan, networkName, getPrivateKey });

  const transaction = decodeTransaction(Buffer.from(signed.hex, "hex"));
  for (const [i, { txid, vout, valueSat, script }] of coins.entries()) {
    const input = transaction.inputs[i];
    assert.deepEqual([input?.txid, input?.vout, input?.sequence], [txid, vout, 0xfffffffd]);
    assert.equal(judgeInput(transaction, i, { valueSat, script: Buffer.from(script) }), null);
  }
  assert.deepEqual(
    transaction.outputs.map(({ valueSat }) => valueSat),
    [40_000n, plan.changeSat],
  );
  assert.deepEqual([signed.txid, signed.feeSat], [txidOf(transaction), plan.feeSat]);
  assert.equal(signed.vsize, virtualSize(transaction));
  assert.ok(signed.vsize <= plan.vsize, "the fee would be below the rate");
  assert.equal(keys.length, coins.length);
  assert.ok(
    keys.every((key) => key.every((byte) => byte === 0)),
    "a key was left in memory",
  );
});

test("can sign a payment so that none with a higher fee replaces it", async () => {
  const plan = planOf(makeCoins([{}]));
  const { hex } = await buildAndSign({ plan, networkName, getPrivateKey: keyOf, rbf: false });
  assert.equal(decodeTransaction(Buffer.from(hex, "hex")).inputs[0]?.sequence, 0xfffffffe);
});

test("doesn't return a transaction whose fee isn't the one that was shown", async () => {
  const { feeSat, ...plan } = planOf(makeCoins([{}]));
  const wrong = { ...plan, feeSat: feeSat - 1n };
  const signing = buildAndSign({ plan: wrong, networkName, getPrivateKey: keyOf });
  await assert.rejects(signing, { code: "fee-mismatch", actualFeeSat: feeSat });
});

test("the library signs the examples of BIP143 as published", () => {
  const hex = (text: string) => Buffer.from(text, "hex");
  const wrapped = new Transaction({ version: 1, lockTime: 1170, lowR: true });
  wrapped.addInput({
    txid: "77541aeb3c4dac9260b68f74f44c973081a9d4cb2ebe8038b2d70faa201b6bdb",
    index: 1,
    sequence: 0xfffffffe,
    witnessUtxo: {
      script: hex("a9144733f37cf4db86fbc2efed2500b4f4e49f31202387"),
      amount: 1_000_000_000n,
    },
    redeemScript: hex("001479091972186c449eb1ded22b78e40d009bdf0089"),
  });
  wrapped.addOutput({
    script: hex("76a914a457b684d7f0d539a46a45bbc043f35b59d0d96388ac"),
    amount: 199_996_600n,
  });
  wrapped.addOutput({
    script: hex("76a914fd270b1ee6abcaea97fea7ad0402e8bd8ad6d77c88ac"),
    amount: 800_000_000n,
  });
  wrapped.signIdx(hex("eb696a065ef48a2192da5b28b694f87544b30fae8327c4510137a922f32c6dcf"), 0);
  assert.equal(
    Buffer.from(wrapped.getInput(0).partialSig![0]![1]).toString("hex"),
    "3044022047ac8e878352d3ebbde1c94ce3a10d057c24175747116f8288e5d794d12d482f0220217f36a485cae903c713331d877c1f64677e3622ad4010726870540656fe9dcb01",
  );
});
