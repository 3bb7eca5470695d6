// Coins on all three types of address, with the transactions that they come from.
import type { HDKey } from "@scure/bip32";
import type { BitcoinNetwork } from "../../../../app/contract/records/bitcoin.js";
import {
  addressAt,
  deriveAccount,
  mnemonicToSeed,
  privateKeyAt,
  rootFromSeed,
} from "../../../../app/main/bitcoin/keys.js";
import type { ChainIndex, CoinEntry, Purpose } from "../../../../app/main/bitcoin/model.js";
import { encodeTransaction, txidOf, type Output } from "../../../../peers/electrum/transaction.js";

const PHRASE = `${"abandon ".repeat(11)}about`;
export const networkName: BitcoinNetwork = "mainnet";
const root = rootFromSeed(mnemonicToSeed(PHRASE));

function accountOf(purpose: Purpose): HDKey {
  return deriveAccount(root, purpose, networkName);
}

export function ownAddress(purpose: Purpose, index: number, chain: ChainIndex = 0) {
  return addressAt(accountOf(purpose), purpose, networkName, chain, index);
}

export function keyOf({ purpose, chain, index }: CoinEntry): Uint8Array {
  return privateKeyAt(accountOf(purpose), chain, index);
}

/** A transaction with these outputs. `serial` tells it from others with the same outputs. */
export function fund(outputs: Output[], serial = 0) {
  const input = { txid: "ab".repeat(32), vout: serial, script: Buffer.alloc(0), sequence: 0 };
  const transaction = {
    version: 2,
    inputs: [{ ...input, witness: [Buffer.from([1])] }],
    outputs,
    lockTime: 0,
  };
  return { txid: txidOf(transaction), hex: encodeTransaction(transaction).toString("hex") };
}

export interface CoinChoice {
  purpose?: Purpose;
  valueSat?: bigint;
  height?: number;
}

/** Coins on fresh addresses, each from a transaction of its own unless `together`. */
export function makeCoins(choices: CoinChoice[], { together = false } = {}) {
  const coins: CoinEntry[] = choices.map(
    ({ purpose = 84, valueSat = 50_000n, height = 100 }, i) => ({
      ...ownAddress(purpose, i),
      txid: "",
      vout: together ? i : 0,
      valueSat,
      height,
      purpose,
      account: 0,
      chain: 0,
      index: i,
    }),
  );
  const outputOf = ({ valueSat, script }: CoinEntry) => ({ valueSat, script: Buffer.from(script) });
  const fundings = new Map<string, string>();
  for (const [i, coin] of coins.entries()) {
    const funding = together ? fund(coins.map(outputOf)) : fund([outputOf(coin)], i);
    coin.txid = funding.txid;
    fundings.set(funding.txid, funding.hex);
  }
  return { coins, fundings };
}
