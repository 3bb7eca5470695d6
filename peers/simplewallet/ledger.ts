// A wallet's balances and history, worked out from the transactions that concern it.
import {
  UNKNOWN_KEY,
  ZANO_ASSET_ID,
  type AssetDescriptor,
  type Transaction,
} from "../zano-node/index.js";
import type { WalletState } from "./wallet-file.js";

export interface Coin {
  /** As in a transaction's `inputs`. */
  id: string;
  assetId: string;
  amount: bigint;
  paymentId: string;
  /** Its place among the transaction's outputs. */
  index: number;
  height: number;
}

const CONFIRMATIONS_TO_SPEND = 10;
const TX_TYPES = { payment: 0, alias: 4, mining: 6 };

export const ZANO: AssetDescriptor = {
  current_supply: 0n,
  decimal_point: 12,
  full_name: "Zano",
  hidden_supply: false,
  meta_info: "",
  owner: UNKNOWN_KEY,
  owner_eth_pub_key: "",
  ticker: "ZANO",
  total_max_supply: 2n ** 64n - 1n,
};

const sum = (amounts: bigint[]) => amounts.reduce((total, amount) => total + amount, 0n);

export const isUnlocked = (coin: Coin, wallet: WalletState) =>
  wallet.height - coin.height >= CONFIRMATIONS_TO_SPEND;

export const transactionSize = ({ inputs }: Transaction) => 1345 + 1861 * inputs.length;

/** Every coin that the wallet ever received in a block, oldest first. */
export function listCoins({ transactions, address }: WalletState): Coin[] {
  return transactions.flatMap((transaction) => coinsIn(transaction, address));
}

export function unspentCoins(wallet: WalletState): Coin[] {
  const spent = new Set(
    wallet.viewOnly?.setAside ??
      [...wallet.transactions, ...wallet.pending].flatMap((transaction) => transaction.inputs),
  );
  return listCoins(wallet).filter((coin) => !spent.has(coin.id));
}

/** What a transaction gives to the wallet and takes from it. */
export function ownPart(wallet: WalletState, transaction: Transaction) {
  const inputs = wallet.viewOnly ? [] : transaction.inputs;
  const received = coinsIn(transaction, wallet.address);
  const spent = inputs.length ? listCoins(wallet).filter(({ id }) => inputs.includes(id)) : [];
  return { received, spent, net: netAmounts(received, spent) };
}

/** `position` counts from the newest. `older` adds the fields of the older history call. */
export function describeTransaction(
  wallet: WalletState,
  transaction: Transaction & { height?: number },
  { position = 0, older = false } = {},
) {
  const { hash, kind, fee, comment, timestamp } = transaction;
  const { received, spent, net } = ownPart(wallet, transaction);
  const recipients = wallet.recipients[hash];
  const payment_id = received.find((coin) => coin.paymentId)?.paymentId ?? "";
  const subtransfers = net.map(([asset_id, amount]) => ({
    amount: amount < 0n ? -amount : amount,
    asset_id,
    is_income: amount > 0n,
  }));
  return {
    comment,
    employed_entries: {
      receive: received.map((coin) => entry(coin, coin.index)),
      spent: spent.map((coin, index) => entry(coin, index)),
    },
    fee,
    height: transaction.height ?? 0,
    is_mining: kind === "mining",
    is_mixing: false,
    is_service: kind === "alias",
    remote_addresses: recipients?.addresses,
    remote_aliases: recipients?.aliases,
    show_sender: false,
    subtransfers_by_pid: [{ payment_id, subtransfers }],
    ...(older && { payment_id, subtransfers }),
    timestamp,
    transfer_internal_index: position,
    tx_blob_size: transactionSize(transaction),
    tx_hash: hash,
    tx_type: TX_TYPES[kind],
    unlock_time: 0,
  };
}

/** The assets besides ZANO whose balances the wallet reports. */
export function shownAssets({ usesFetchedList, fetchedList, whitelist }: WalletState) {
  return { ...(usesFetchedList && fetchedList), ...whitelist };
}

/** Only ZANO and the assets on the wallet's lists. */
export function listBalances(wallet: WalletState) {
  const unspent = unspentCoins(wallet);
  const waiting = wallet.pending.map((transaction) => ownPart(wallet, transaction));
  const assets = Object.entries({ ...shownAssets(wallet), [ZANO_ASSET_ID]: ZANO });
  return assets.flatMap(([asset_id, descriptor]) => {
    const coins = unspent.filter((coin) => coin.assetId === asset_id);
    const coming = waiting
      .flatMap(({ received }) => received)
      .filter((c) => c.assetId === asset_id);
    if (!coins.length && !coming.length && asset_id !== ZANO_ASSET_ID) return [];
    const net = waiting.flatMap(({ net }) => net).filter(([assetId]) => assetId === asset_id);
    const amounts = coins.map((coin) => coin.amount).sort((a, b) => (a < b ? -1 : 1));
    return {
      asset_info: { asset_id, ...descriptor },
      awaiting_in: sum(net.map(([, amount]) => (amount > 0n ? amount : 0n))),
      awaiting_out: sum(net.map(([, amount]) => (amount < 0n ? -amount : 0n))),
      outs_amount_max: amounts.at(-1) ?? 0n,
      outs_amount_min: amounts[0] ?? 0n,
      outs_count: coins.length,
      total: sum([...coins, ...coming].map((coin) => coin.amount)),
      unlocked: sum(coins.filter((coin) => isUnlocked(coin, wallet)).map((coin) => coin.amount)),
    };
  });
}

export function zanoBalance(wallet: WalletState) {
  const { total, unlocked } = listBalances(wallet).at(-1)!;
  return { balance: total, unlocked_balance: unlocked };
}

export function formatAmount(amount: bigint, decimals: number): string {
  const digits = String(amount).padStart(decimals + 1, "0");
  const fraction = digits.slice(digits.length - decimals).replace(/0+$/, "");
  return `${digits.slice(0, digits.length - decimals)}.${fraction || "0"}`;
}

function coinsIn(transaction: Transaction & { height?: number }, wallet: string): Coin[] {
  const { hash, height = 0, outputs } = transaction;
  return outputs.flatMap(({ address, assetId, amount, paymentId }, index) =>
    address === wallet ? { id: `${hash}:${index}`, assetId, amount, paymentId, index, height } : [],
  );
}

/** By asset, negative for what was spent. */
function netAmounts(received: Coin[], spent: Coin[]): [string, bigint][] {
  const net = new Map<string, bigint>();
  for (const { assetId, amount } of spent) net.set(assetId, (net.get(assetId) ?? 0n) - amount);
  for (const { assetId, amount } of received) net.set(assetId, (net.get(assetId) ?? 0n) + amount);
  return [...net].filter(([, amount]) => amount !== 0n);
}

function entry({ amount, assetId, paymentId }: Coin, index: number) {
  const payment_id = paymentId ? Buffer.from(paymentId, "hex").readBigUInt64LE() : 0;
  return { amount, asset_id: assetId, index, payment_id };
}
