import assert from "node:assert/strict";
import { test } from "node:test";
import { parseRawTx } from "../../../../app/main/bitcoin/tx/parse.js";

/** The transaction of the genesis block. */
const GENESIS =
  "01000000010000000000000000000000000000000000000000000000000000000000000000ffffffff4d04ffff001d0104455468652054696d65732030332f4a616e2f32303039204368616e63656c6c6f72206f6e206272696e6b206f66207365636f6e64206261696c6f757420666f722062616e6b73ffffffff0100f2052a01000000434104678afdb0fe5548271967f1a67130b7105cd6a828e03909a67962e0ea1f61deb649f6bc3f4cef38c4f35504e51ec112de5c384df7ba0b8d578a4c702b6bf11d5fac00000000";
/** The signed example of BIP143 for wrapped SegWit. */
const WRAPPED =
  "01000000000101db6b1b20aa0fd7b23880be2ecbd4a98130974cf4748fb66092ac4d3ceb1a5477010000001716001479091972186c449eb1ded22b78e40d009bdf0089feffffff02b8b4eb0b000000001976a914a457b684d7f0d539a46a45bbc043f35b59d0d96388ac0008af2f000000001976a914fd270b1ee6abcaea97fea7ad0402e8bd8ad6d77c88ac02473044022047ac8e878352d3ebbde1c94ce3a10d057c24175747116f8288e5d794d12d482f0220217f36a485cae903c713331d877c1f64677e3622ad4010726870540656fe9dcb012103ad1d8e89212f0b92c74d23bb710c00662ad1470198ac48c43f7d6f93a2a2687392040000";

test("the id of a transaction leaves out its witnesses", () => {
  assert.equal(
    parseRawTx(GENESIS).txid,
    "4a5e1e4baab89f3a32518a88c31bc87f618f76673e2cc77ab2127b7afdeda33b",
  );
  const parsed = parseRawTx(WRAPPED.toUpperCase());
  assert.equal(parsed.txid, "ef48d9d0f595052e0f8cdcf825f7a5e50b6a388a81f206f3f4846e5ecd7a0c23");
  assert.deepEqual(parsed.inputs, [
    { txid: "77541aeb3c4dac9260b68f74f44c973081a9d4cb2ebe8038b2d70faa201b6bdb", vout: 1 },
  ]);
  assert.deepEqual(
    parsed.outputs.map(({ amount }) => amount),
    [199_996_600n, 800_000_000n],
  );
});

test("refuses anything but one complete transaction", () => {
  const notOne = ["", "00", GENESIS.slice(1), `${GENESIS}00`, GENESIS.replace("f", "g"), null, {}];
  for (const hex of notOne) {
    assert.throws(() => parseRawTx(hex), { code: "bad-tx", message: "Not a transaction" });
  }
});
