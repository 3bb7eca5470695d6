// A Bitcoin network of one server: a chain in memory with an Electrum server in front.
import type { BitcoinNetwork } from "../../app/contract/records/bitcoin.js";
import { addressToScript, DEFAULT_PURPOSE } from "../../app/main/bitcoin/keys.js";
import { saveWallet } from "../../app/main/bitcoin/store.js";
import { generateMnemonic } from "../../app/main/wallets/recovery-phrase.js";
import type { ElectrumBehaviour } from "./behaviour.js";
import { createChain, sum, unsigned, type Chain, type KnownTransaction } from "./chain.js";
import { fillWallet } from "./fill-wallet.js";
import { relay } from "./relay-rules.js";
import { startServer } from "./server.js";
import type { Outpoint, Output } from "./transaction.js";

export type * from "./behaviour.js";
export type { Chain, KnownTransaction } from "./chain.js";

export interface ElectrumOptions {
  /** By whose addresses payments are made here. */
  network?: BitcoinNetwork;
  /** How many there are to begin with. */
  blocks?: number;
  /** A block comes by itself this often. */
  blockMs?: number;
  /** Another server's, to have a second one on the same network. */
  chain?: Chain;
  /** Any free one by default. */
  port?: number;
}

export interface NewWalletOptions {
  phrase?: string;
  /** How many it has, as `fillWallet` makes them. */
  transactions?: number;
}

const FEE_SAT = 200n;

export async function startElectrum({
  network = "signet",
  blocks = 100,
  chain = createChain({ blocks }),
  port = 0,
  blockMs,
}: ElectrumOptions = {}) {
  /** May be changed at any time. */
  const behaviour: ElectrumBehaviour = {};
  const server = await startServer(chain, behaviour, port);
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
    /** As the application's settings name it. */
    server: server.address,
    /** How often each method was called. */
    requests: server.requests,
    /** Pays to an address from outside, unconfirmed until the next block. Answers the transaction's id. */
    fund: (address: string, valueSat: bigint): string =>
      chain.pay([output(address, valueSat)], FEE_SAT).txid,
    /** Makes a wallet file as the application would. `address` is the next that it gives to others. */
    createWallet(
      file: string,
      password: string,
      { phrase = generateMnemonic(), transactions = 0 }: NewWalletOptions = {},
    ) {
      const { balanceSat, nextAddress } = fillWallet(chain, { phrase, transactions, network });
      const createdAt = Date.now();
      const payload = { version: 1, network, mnemonic: phrase, passphrase: "", createdAt } as const;
      saveWallet(file, { ...payload, scanPurposes: [DEFAULT_PURPOSE] }, password);
      return { file, phrase, balanceSat, address: nextAddress };
    },
    /** Adds blocks, of which the first takes what waits. */
    mine: (count = 1): void => chain.mine(count),
    /** Adds a block whose reward goes to an address. */
    mineTo: (address: string, valueSat: bigint): void => chain.mine(1, [output(address, valueSat)]),
    transaction: (txid: string) => chain.transaction(txid),
    /** What waits for a block. */
    mempool: () => chain.mempool(),
    /** Hands a signed transaction to the network as another wallet would, or fails in a node's words. */
    broadcast: (hex: string): string => relay(chain, Buffer.from(hex, "hex")).txid,
    /**
     * The sender of a `fund` pays it again with a higher fee, perhaps to another address. Answers the
     * new id.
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
     * Spends coins as a wallet with the same keys would elsewhere. Wins over what waits in the mempool, as a
     * miner's choice does.
     */
    spend(coins: Outpoint[], address: string): string {
      if (coins.some(chain.isSpentInBlock)) throw new Error("A block has spent it already");
      const spentSat = sum(coins.map((coin) => chain.outputAt(coin)!.valueSat));
      return chain.accept(unsigned(coins, [output(address, spentSat - FEE_SAT)])).txid;
    },
    /** The network forgets a transaction that waits. */
    drop: (txid: string) => chain.drop(waiting(txid).txid),
    /** Replaces the last blocks by one more. What they held waits again. */
    reorganise: (count: number) => chain.reorganise(count),
    /** Cuts every line. */
    disconnect: server.disconnect,
    async stop(): Promise<void> {
      clearInterval(timer);
      await server.stop();
    },
  };
}
