// Gives a phrase's wallet a history of any length, as years of use would.
import type { BitcoinNetwork } from "../../app/contract/records/bitcoin.js";
import {
  addressAt,
  DEFAULT_PURPOSE,
  deriveAccount,
  mnemonicToSeed,
  rootFromSeed,
} from "../../app/main/bitcoin/keys.js";
import type { ChainIndex, Purpose } from "../../app/main/bitcoin/model.js";
import { unsigned, type Chain } from "./chain.js";

const RECEIVED_SAT = 100_000n;
const PAID_SAT = 60_000n;
const FEE_SAT = 200n;
const TRANSACTIONS_PER_BLOCK = 25;
/** Electrum looks for further addresses only once the known ones were paid more than two blocks ago. */
const BLOCKS_SINCE = 3;
/** How many payments the wallet receives before it makes one of its own. */
const RECEIVED_PER_PAYMENT = 4;
/** Doesn't belong to the wallet. */
const SHOP_SCRIPT = Buffer.from(`0014${"5a".repeat(20)}`, "hex");

export interface FillOptions {
  phrase: string;
  /** The total, all confirmed. */
  transactions: number;
  network: BitcoinNetwork;
  purpose?: Purpose;
}

/** Every payment received has its own address. Every fifth transaction is the wallet's own payment, with change. */
export function fillWallet(
  chain: Chain,
  { phrase, transactions, network, purpose = DEFAULT_PURPOSE }: FillOptions,
): { balanceSat: bigint; nextAddress: string } {
  const account = deriveAccount(rootFromSeed(mnemonicToSeed(phrase)), purpose, network);
  const nextIndex = { 0: 0, 1: 0 };
  const freshScript = (side: ChainIndex) =>
    Buffer.from(addressAt(account, purpose, network, side, nextIndex[side]++).script);

  let balanceSat = 0n;
  let lastReceived = "";
  for (let i = 1; i <= transactions; i++) {
    if (i % (RECEIVED_PER_PAYMENT + 1)) {
      const received = { valueSat: RECEIVED_SAT, script: freshScript(0) };
      lastReceived = chain.pay([received], FEE_SAT).txid;
      balanceSat += RECEIVED_SAT;
    } else {
      const paid = { valueSat: PAID_SAT, script: SHOP_SCRIPT };
      const change = { valueSat: RECEIVED_SAT - PAID_SAT - FEE_SAT, script: freshScript(1) };
      chain.accept(unsigned([{ txid: lastReceived, vout: 0 }], [paid, change]));
      balanceSat -= PAID_SAT + FEE_SAT;
    }
    if (i % TRANSACTIONS_PER_BLOCK === 0) chain.mine();
  }
  chain.mine(1 + BLOCKS_SINCE);
  const { address } = addressAt(account, purpose, network, 0, nextIndex[0]);
  return { balanceSat, nextAddress: address };
}
