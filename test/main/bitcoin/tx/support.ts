// Coins on all three types of address.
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

export interface CoinChoice {
  purpose?: Purpose;
  valueSat?: bigint;
  height?: number;
}

/** Coins on fresh addresses, each from a transaction of its own. */
export function makeCoins(choices: CoinChoice[]): CoinEntry[] {
  return choices.map(({ purpose = 84, valueSat = 50_000n, height = 100 }, index) => ({
    ...ownAddress(purpose, index),
    txid: index.toString(16).padStart(64, "a"),
    vout: 0,
    valueSat,
    height,
    purpose,
    account: 0,
    chain: 0,
    index,
  }));
}
