// The stand-in judges what the wallet signs, so a payment that it wrongly accepts would hide a loss.
import assert from "node:assert/strict";
import { after, test } from "node:test";
import { p2wpkh, TEST_NETWORK, Transaction } from "@scure/btc-signer";
import { pubECDSA } from "@scure/btc-signer/utils.js";
import { startElectrum } from "../../peers/electrum/index.js";
import { judgeInput } from "../../peers/electrum/signatures.js";
import { decodeTransaction } from "../../peers/electrum/transaction.js";

const BTC = 10n ** 8n;
const SHOP = "tb1qw508d6qejxtdg4y5r3zarvary0c5xw7kxpjzsx";

// The signed transactions that BIP143 gives as examples.
const EXAMPLES = [
  {
    kind: "P2WPKH",
    hex: "01000000000102fff7f7881a8099afa6940d42d1e7f6362bec38171ea3edf433541db4e4ad969f00000000494830450221008b9d1dc26ba6a9cb62127b02742fa9d754cd3bebf337f7a55d114c8e5cdd30be022040529b194ba3f9281a99f2b1c0a19c0489bc22ede944ccf4ecbab4cc618ef3ed01eeffffffef51e1b804cc89d182d279655c3aa89e815b1b309fe287d9b2b55d57b90ec68a0100000000ffffffff02202cb206000000001976a9148280b37df378db99f66f85c95a783a76ac7a6d5988ac9093510d000000001976a9143bde42dbee7e4dbe6a21b2d50ce2f0167faa815988ac000247304402203609e17b84f6a7d30c80bfa610b5b4542f32a8a0d5447a12fb1366d7f01cc44a0220573a954c4518331561406f90300e8f3358f51928d43c212a8caed02de67eebee0121025476c2e83188368da1ff3e292e7acafcdb3566bb0ad253f62fc70f07aeee635711000000",
    input: 1,
    coin: { script: "00141d0f172a0ecb48aee1be1f2687d2963ae33f71a1", valueSat: 6n * BTC },
  },
  {
    kind: "P2SH-P2WPKH",
    hex: "01000000000101db6b1b20aa0fd7b23880be2ecbd4a98130974cf4748fb66092ac4d3ceb1a5477010000001716001479091972186c449eb1ded22b78e40d009bdf0089feffffff02b8b4eb0b000000001976a914a457b684d7f0d539a46a45bbc043f35b59d0d96388ac0008af2f000000001976a914fd270b1ee6abcaea97fea7ad0402e8bd8ad6d77c88ac02473044022047ac8e878352d3ebbde1c94ce3a10d057c24175747116f8288e5d794d12d482f0220217f36a485cae903c713331d877c1f64677e3622ad4010726870540656fe9dcb012103ad1d8e89212f0b92c74d23bb710c00662ad1470198ac48c43f7d6f93a2a2687392040000",
    input: 0,
    coin: { script: "a9144733f37cf4db86fbc2efed2500b4f4e49f31202387", valueSat: 10n * BTC },
  },
];

test("accepts the signatures that BIP143 gives as examples, but only for their own value", () => {
  for (const { kind, hex, input, coin } of EXAMPLES) {
    const transaction = decodeTransaction(Buffer.from(hex, "hex"));
    // `script` comes after the spread, so its bytes replace the hex text that the example holds.
    const { valueSat, script } = { ...coin, script: Buffer.from(coin.script, "hex") };
    assert.equal(judgeInput(transaction, input, { script, valueSat }), null, kind);
    // A BIP143 signature covers the value of the coin that it spends. One satoshi more gives
    // another digest, so the same signature must fail.
    const lied = judgeInput(transaction, input, { script, valueSat: valueSat + 1n });
    // An accepted input gives null, which becomes an empty text here and can't match, so a wrong
    // acceptance fails the test.
    assert.match(lied ?? "", /script-verify-flag/, kind);
  }
});

/**
 * The tests below share this server and its mempool. The last one expects an exact mempool, so
 * those before it must leave nothing pending.
 */
const electrum = await startElectrum();
after(() => electrum.stop());

const key = Buffer.alloc(32, 7);
const wallet = p2wpkh(pubECDSA(key), TEST_NETWORK);

interface Payment {
  coin: { txid: string; vout: number; valueSat: bigint };
  feeSat: bigint;
  address?: string;
  valueSat?: bigint;
}

/** Pays everything but the fee, or `valueSat` to `address` and returns the rest. */
function sign({ coin, feeSat, address = SHOP, valueSat = coin.valueSat - feeSat }: Payment) {
  const transaction = new Transaction();
  // The amount goes into the signed digest. A caller that misstates `coin.valueSat` therefore gets
  // a well-formed transaction whose signature doesn't fit the coin.
  const witnessUtxo = { script: wallet.script, amount: coin.valueSat };
  transaction.addInput({ txid: coin.txid, index: coin.vout, witnessUtxo });
  transaction.addOutputAddress(address, valueSat, TEST_NETWORK);
  // By default this is 0n and the payment has a single output. With a coin of 100,000,000, a fee
  // of 200 and a value of 293, the change is 99,999,507.
  const changeSat = coin.valueSat - feeSat - valueSat;
  if (changeSat) transaction.addOutputAddress(wallet.address, changeSat, TEST_NETWORK);
  transaction.sign(key);
  transaction.finalize();
  return transaction.hex;
}

const fund = (valueSat = BTC) => ({
  txid: electrum.fund(wallet.address, valueSat),
  vout: 0,
  valueSat,
});

test("refuses payments as nodes do", () => {
  const coin = fund();
  electrum.mine();
  // Each case breaks one rule of its own. Claiming 2 BTC for a coin of 1 BTC makes outputs of
  // 199,999,800, more than the coin holds, and that is reported although the signature is wrong
  // too. Claiming one satoshi too little keeps the outputs below the coin's value, so that only
  // the signature is left to fail. Cutting two hex digits removes the last byte, so the
  // transaction can't be decoded.
  const refused: [hex: string, words: RegExp][] = [
    [sign({ coin, feeSat: 100n }), /^min relay fee not met, 100 < 110$/],
    [sign({ coin, feeSat: BTC / 2n }), /^Fee exceeds maximum/],
    [sign({ coin, feeSat: 200n, valueSat: 293n }), /^dust$/],
    [sign({ coin: { ...coin, vout: 7 }, feeSat: 200n }), /^bad-txns-inputs-missingorspent$/],
    [sign({ coin: { ...coin, valueSat: 2n * BTC }, feeSat: 200n }), /^bad-txns-in-belowout$/],
    [
      sign({ coin: { ...coin, valueSat: BTC - 1n }, feeSat: 200n }),
      /^mandatory-script-verify-flag/,
    ],
    [sign({ coin, feeSat: 200n }).slice(0, -2), /^TX decode failed/],
  ];
  // The pattern is also the assertion's message, so a failure tells which case it was.
  for (const [hex, words] of refused)
    assert.throws(() => electrum.broadcast(hex), { message: words }, String(words));
  // A refused payment must leave no trace, or it would block the coin for later ones.
  assert.deepEqual(electrum.mempool(), []);
});

test("replaces a payment only for a fee that pays for both", () => {
  const coin = fund();
  electrum.mine();
  const first = electrum.broadcast(sign({ coin, feeSat: 500n }));
  // Sending a known payment again isn't an error: it answers with the same txid.
  assert.equal(electrum.broadcast(sign({ coin, feeSat: 500n })), first, "the same one again");
  // 400 is below the 500 already offered. 550 is above it, but a replacement must also pay for its
  // own relay: 500 + 110 = 610 for a payment of this size, which 700 exceeds.
  for (const feeSat of [400n, 550n]) {
    const hex = sign({ coin, feeSat });
    assert.throws(() => electrum.broadcast(hex), /insufficient fee, rejecting replacement/);
  }
  const second = electrum.broadcast(sign({ coin, feeSat: 700n }));
  assert.deepEqual(
    electrum.mempool().map((transaction) => transaction.txid),
    [second],
  );
  electrum.mine();
  // Once the payment with a fee of 700 is in a block, a different one finds its coin spent, while
  // that same one is recognised as mined.
  assert.throws(() => electrum.broadcast(sign({ coin, feeSat: 5000n })), /missingorspent/);
  assert.throws(() => electrum.broadcast(sign({ coin, feeSat: 700n })), /already in utxo set/);
});

test("dropping a payment frees the coins that it spent, and drops those that depend on it", () => {
  const coin = fund();
  // It pays the wallet itself, so that the next payment can sign for its output.
  const payment = { coin, feeSat: 200n, address: wallet.address };
  const txid = electrum.broadcast(sign(payment));
  const next = { txid, vout: 0, valueSat: BTC - 200n };
  electrum.broadcast(sign({ coin: next, feeSat: 200n }));
  electrum.drop(txid);
  // The second payment spends an output of the first and goes with it. What remains is the
  // transaction that funded the coin, because this test mines no block.
  assert.deepEqual(
    electrum.mempool().map((transaction) => transaction.txid),
    [coin.txid],
  );
  // The coin counts as unspent again, otherwise this would be refused as a replacement or for a
  // missing input.
  assert.ok(electrum.broadcast(sign({ coin, feeSat: 200n })));
});
