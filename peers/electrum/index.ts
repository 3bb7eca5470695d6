// A Bitcoin network of one server: a chain in memory with an Electrum server in front.
import { randomBytes } from "node:crypto";
import type { BitcoinNetwork } from "../../app/contract/records/bitcoin.js";
import { addressToScript } from "../../app/main/bitcoin/keys.js";
import { saveWallet } from "../../app/main/bitcoin/store.js";
import { generateMnemonic } from "../../app/main/wallets/recovery-phrase.js";
import { ELECTRUMX_MANNERS, USUAL_MANNERS, type ElectrumBehaviour } from "./behaviour.js";
import {
  createChain,
  sum,
  transactionFacts,
  unsigned,
  type Chain,
  type KnownTransaction,
} from "./chain.js";
import { fillWallet } from "./fill-wallet.js";
import { chainWith } from "./invented-chain.js";
import { chainAsRead } from "./read-chain.js";
import { relay } from "./relay-rules.js";
import { startServer } from "./server.js";
import type { Outpoint, Output } from "./transaction.js";

export type * from "./behaviour.js";
export { ELECTRUMX_MANNERS } from "./behaviour.js";
export type { Chain, KnownTransaction } from "./chain.js";

export interface ElectrumOptions {
  /** The network whose addresses are paid. */
  network?: BitcoinNetwork;
  /** How many blocks the chain starts with. */
  blocks?: number;
  /** How often a block is mined without being asked for. */
  blockMs?: number;
  /** Another server's chain, to have a second server on the same network. */
  chain?: Chain;
  /** Any free one by default. */
  port?: number;
  /** "electrumx" is as slow and as strict as a public server, which takes a test seconds. */
  manners?: "usual" | "electrumx";
}

export interface NewWalletOptions {
  phrase?: string;
  /** How many transactions `fillWallet` gives it. */
  transactions?: number;
}

const FEE_SAT = 200n;

export async function startElectrum({
  network = "signet",
  blocks = 100,
  chain = createChain({ blocks, network }),
  port = 0,
  blockMs,
  manners = "usual",
}: ElectrumOptions = {}) {
  /** May be changed at any time. */
  const behaviour: ElectrumBehaviour = {
    ...(manners === "electrumx" ? ELECTRUMX_MANNERS : USUAL_MANNERS),
  };
  const invented: KnownTransaction[] = [];
  const server = await startServer(
    chainWith(
      chainAsRead(chain, () => behaviour.readsMempoolAfterMs ?? 0),
      invented,
    ),
    behaviour,
    port,
  );
  const timer = blockMs ? setInterval(() => chain.mine(), blockMs) : undefined;
  const output = (address: string, valueSat: bigint): Output => ({
    valueSat,
    script: Buffer.from(addressToScript(address, network)),
  });

  function waiting(txid: string): KnownTransaction {
    const transaction = chain.transaction(txid);
    if (transaction?.height !== null) throw new Error(`${txid} doesn't wait for a block`);
    return transaction;
  }

  return {
    chain,
    behaviour,
    /** In the form of the application's settings. */
    server: server.address,
    /** How often each method was called. */
    requests: server.requests,
    /** What the clients have cost the server. More can be added, as if others shared their address. */
    account: server.account,
    /** Pays an address from outside, unconfirmed until the next block. Returns the transaction's id. */
    fund: (address: string, valueSat: bigint): string =>
      chain.pay([output(address, valueSat)], FEE_SAT).txid,
    /** Creates a wallet file as the application would. `address` is its next unused one. */
    createWallet(
      file: string,
      password: string,
      { phrase = generateMnemonic(), transactions = 0 }: NewWalletOptions = {},
    ) {
      const { balanceSat, nextAddress } = fillWallet(chain, { phrase, transactions, network });
      const createdAt = Date.now();
      const payload = { version: 1, network, mnemonic: phrase, passphrase: "", createdAt } as const;
      saveWallet(file, payload, password);
      return { file, phrase, balanceSat, address: nextAddress };
    },
    /** Adds blocks. The first one confirms the mempool's transactions. */
    mine: (count = 1): void => chain.mine(count),
    /** Adds a block whose reward goes to an address. */
    mineTo: (address: string, valueSat: bigint): void => chain.mine(1, [output(address, valueSat)]),
    transaction: (txid: string) => chain.transaction(txid),
    mempool: () => chain.mempool(),
    /** Broadcasts a signed transaction as another wallet would. Throws with a node's error message. */
    broadcast: (hex: string): string => relay(chain, Buffer.from(hex, "hex")).txid,
    /**
     * Replaces a payment made by `fund` with one that pays a higher fee, optionally to another address.
     * Returns the new id.
     */
    replace(txid: string, { address }: { address?: string } = {}): string {
      const { inputs, outputs, feeSat } = waiting(txid);
      const [paid, change] = outputs as [Output, Output];
      return chain.accept(
        unsigned(inputs, [
          address ? output(address, paid.valueSat) : paid,
          { ...change, valueSat: change.valueSat - feeSat },
        ]),
      ).txid;
    },
    /**
     * Spends coins as another wallet with the same keys would. Replaces conflicting payments in the mempool
     * whatever their fee, as a miner may.
     */
    spend(coins: Outpoint[], address: string): string {
      if (coins.some(chain.isSpentInBlock)) throw new Error("A block has spent it already");
      const spentSat = sum(coins.map((coin) => chain.outputAt(coin)!.valueSat));
      return chain.accept(unsigned(coins, [output(address, spentSat - FEE_SAT)])).txid;
    },
    /**
     * Claims, as only a dishonest server does, that a payment was made and has 9 confirmations. It spends
     * `coins`, or else money that doesn't exist. Returns its id.
     */
    invent(address: string, valueSat: bigint, coins?: Outpoint[]): string {
      const spent = coins ?? [{ txid: randomBytes(32).toString("hex"), vout: 0 }];
      const facts = transactionFacts(unsigned(spent, [output(address, valueSat)]));
      invented.push({ ...facts, feeSat: FEE_SAT, height: chain.height() - 8, position: 1 });
      return facts.txid;
    },
    /** Removes an unconfirmed transaction from the mempool. */
    drop: (txid: string) => chain.drop(waiting(txid).txid),
    /** Replaces the last blocks with one more, all empty. Their transactions return to the mempool. */
    reorganise: (count: number) => chain.reorganise(count),
    /** Closes every connection. */
    disconnect: server.disconnect,
    async stop(): Promise<void> {
      clearInterval(timer);
      await server.stop();
    },
  };
}
