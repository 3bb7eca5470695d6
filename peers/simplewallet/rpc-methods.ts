// The program's RPC methods.
import { randomBytes } from "node:crypto";
import { serialize } from "node:v8";
import { readEpee, writeEpee } from "../epee-binary.js";
import { invalidParams, RpcError, toEpeeJson, type RpcMethods } from "../epee-rpc.js";
import { formatAddress, splitAddress } from "../zano-address.js";
import {
  ALIAS_REWARD,
  MINIMUM_FEE,
  newHash,
  NO_ASSET,
  nowInSeconds,
  ZANO_ASSET_ID,
  type Alias,
  type AssetDescriptor,
  type Output,
  type Transaction,
} from "../zano-node/index.js";
import { deriveKeys, writeSeed } from "./keys.js";
import {
  describeTransaction,
  isUnlocked,
  listBalances,
  listCoins,
  transactionSize,
  unspentCoins,
  zanoBalance,
} from "./ledger.js";
import { storeWallet, type Session } from "./session.js";
import { pause } from "./settings.js";
import { writeProposal, type SwapProposal } from "./swap-proposal.js";
import { refusals } from "./texts.js";
import type { WalletState } from "./wallet-file.js";

const SHORTEST_ALIAS = 6;
/** A transaction with more coins is too big. */
const MAX_COINS = 79;
/** How long the program tries to reach its node before a payment. */
const NODE_SEARCH_MS = 8500;
/** How long a payment waits for a silent list of assets, which it requests several times. */
const ASSET_LIST_TRIES_MS = 21_300;

const wrongAddress = (details = "") =>
  new RpcError(-2, `WALLET_RPC_ERROR_CODE_WRONG_ADDRESS${details}`);
const transferError = (...details: Parameters<typeof refusals.transfer>) =>
  new RpcError(-4, refusals.transfer(...details));

const asText = (value: unknown) => (typeof value === "string" ? value : "");

type Destination = Record<"address" | "amount" | "asset_id", unknown>;

const NO_SUMMARY = {
  balance: 0n,
  unlocked_balance: 0n,
  curent_height: 0,
  transfer_entries_count: 0,
  transfers_count: 0,
};

export function walletMethods(session: Session): RpcMethods {
  const { file, wallet, node } = session;
  return {
    getaddress: () => ({ address: wallet.address }),
    getbalance: () => ({ ...zanoBalance(wallet), balances: listBalances(wallet) }),
    get_wallet_info: () => ({
      address: wallet.address,
      current_height: wallet.height - 1,
      has_bare_unspent_outputs: false,
      is_whatch_only: wallet.viewOnly !== undefined,
      path: file,
      transfer_entries_count: listCoins(wallet).length,
      transfers_count: wallet.transactions.length,
    }),
    get_recent_txs_and_info2: historyMethod(session, true),
    get_recent_txs_and_info3: historyMethod(session, false),
    make_integrated_address(params) {
      const payment_id = asText(params.payment_id) || randomBytes(8).toString("hex");
      const { spendPublic, viewPublic } = deriveKeys(wallet.secret);
      const keys = Buffer.from(spendPublic + viewPublic, "hex");
      return { integrated_address: formatAddress(keys, payment_id), payment_id };
    },
    split_integrated_address({ integrated_address }) {
      const text = asText(integrated_address);
      const address = splitAddress(text);
      if (!address) throw new RpcError(-2, `invalid integrated address given: '${text}'`);
      return { payment_id: address.paymentId, standard_address: address.standard };
    },
    assets_whitelist_get: () => ({
      global_whitelist: listAssets(wallet.fetchedList),
      local_whitelist: listAssets(wallet.whitelist),
    }),
    async assets_whitelist_add({ asset_id }) {
      const reply = await node!.call<AssetReply>("get_asset_info", { asset_id });
      const { status = "NOT_FOUND" } = reply;
      const asset_descriptor = withExactSupply(reply.asset_descriptor ?? NO_ASSET);
      if (status === "OK") wallet.whitelist[asText(asset_id)] = asset_descriptor;
      return { asset_descriptor, status };
    },
    transfer: (params) => transfer(session, params),
    register_alias: (params) => registerAlias(session, params),
    ionic_swap_generate_proposal: (params) => proposeSwap(session, params),
    get_restore_info: ({ seed_password }) => ({
      creation_timestamp: wallet.createdAt,
      derivation_secret: deriveKeys(wallet.secret).viewSecret,
      is_auditable: false,
      seed_phrase: writeSeed(wallet.secret, asText(seed_password)),
    }),
    store: async () => ({ wallet_file_size: await storeWallet(session) }),
  };
}

interface AssetReply {
  asset_descriptor: AssetDescriptor;
  status: string;
}

const withExactSupply = (asset: AssetDescriptor): AssetDescriptor => ({
  ...asset,
  current_supply: BigInt(asset.current_supply),
  total_max_supply: BigInt(asset.total_max_supply),
});

const listAssets = (assets: Record<string, AssetDescriptor>) =>
  Object.entries(assets).map(([asset_id, asset]) => ({ asset_id, ...asset }));

function historyMethod({ wallet }: Session, older: boolean): RpcMethods[string] {
  const summary = createSummary();
  return ({ offset, count, exclude_mining_txs, exclude_unconfirmed, update_provision_info }) => {
    const { length } = wallet.transactions;
    const start = Number(offset ?? 0);
    const isShown = ({ kind }: Transaction) => !exclude_mining_txs || kind !== "mining";
    const newestFirst = wallet.transactions
      .toReversed()
      .map((transaction, position) => ({ transaction, position }));
    const unconfirmed = start || exclude_unconfirmed ? [] : wallet.pending.filter(isShown);
    // Unconfirmed transactions are all included and count, but at least one confirmed one is always added.
    const page = newestFirst
      .slice(start)
      .filter(({ transaction }) => isShown(transaction))
      .slice(0, Math.max(Number(count) - unconfirmed.length, 1));
    return {
      last_item_index: page.at(-1)?.position ?? 0,
      pi: update_provision_info ? summary(wallet) : NO_SUMMARY,
      total_transfers: start < length ? length : 0,
      transfers: [
        // The real program's order has no meaning here.
        ...unconfirmed
          .toSorted((a, b) => (a.hash < b.hash ? -1 : 1))
          .map((transaction) => describeTransaction(wallet, transaction, { older })),
        ...page.map(({ transaction, position }) =>
          describeTransaction(wallet, transaction, { position, older }),
        ),
      ],
    };
  };
}

/** Recalculates only after a change, since that takes long for a large wallet. */
function createSummary() {
  let known = { state: "", summary: NO_SUMMARY };
  return (wallet: WalletState) => {
    const { address, height, transactions, pending } = wallet;
    const state = [address, height, transactions.length, ...pending.map(({ hash }) => hash)].join();
    if (state !== known.state) {
      const summary = {
        ...zanoBalance(wallet),
        curent_height: height - 1,
        transfer_entries_count: listCoins(wallet).length,
        transfers_count: transactions.length,
      };
      known = { state, summary };
    }
    return known.summary;
  };
}

async function transfer(session: Session, params: Record<string, unknown>) {
  const { wallet } = session;
  const destinations = (params.destinations ?? []) as Destination[];
  const fee = readAmount(params.fee);
  const outputs: Output[] = [];
  const costs = new Map<string, bigint>();
  for (const { address, amount, asset_id } of destinations) {
    const { standard, paymentId } = await resolveRecipient(session, asText(address));
    const assetId = asText(asset_id) || ZANO_ASSET_ID;
    const output = { address: standard, assetId, amount: readAmount(amount), paymentId };
    if (!output.amount) {
      throw transferError("zero_destination", "7430", "destination amount is zero");
    }
    outputs.push(output);
    costs.set(assetId, (costs.get(assetId) ?? 0n) + output.amount);
  }
  if (fee < MINIMUM_FEE) {
    throw new RpcError(-6, `Given fee is too low: ${fee}, minimum is: ${MINIMUM_FEE}`);
  }
  costs.set(ZANO_ASSET_ID, (costs.get(ZANO_ASSET_ID) ?? 0n) + fee);

  const { inputs, change } = chooseCoins(session, costs);
  await fetchDecoys(session, inputs);
  if (wallet.viewOnly) return { tx_hash: "", tx_size: 0, tx_unsigned_hex: "26d12bfc" };
  const transaction: Transaction = {
    hash: newHash(),
    kind: "payment",
    inputs,
    outputs: [...outputs, ...change],
    fee,
    comment: asText(params.comment),
    timestamp: nowInSeconds(),
  };
  await broadcast(session, transaction);
  // Kept even for a payment that hides its receiver: it's hidden only from others.
  const addresses = outputs.map((output) => output.address);
  const aliases = await Promise.all(addresses.map((address) => findAlias(session, address)));
  wallet.recipients[transaction.hash] = { addresses, aliases };
  const places = listCoins(wallet).map((coin) => coin.id);
  return {
    tx_details: describeTransaction(wallet, transaction),
    tx_hash: transaction.hash,
    tx_size: transactionSize(transaction),
    tx_unsigned_hex: "",
    used_out_ids: inputs.map((input) => places.indexOf(input)),
  };
}

/** Amounts come as numbers or as strings. */
function readAmount(value: unknown): bigint {
  if (!/^\d+$/.test(String(value))) throw invalidParams();
  return BigInt(String(value));
}

async function resolveRecipient({ node }: Session, text: string) {
  const ask = (alias: string) =>
    node!.call<{ alias_details: Alias }>("get_alias_details", { alias });
  const found = text.startsWith("@") ? await ask(text.slice(1)) : undefined;
  const address = splitAddress(found?.alias_details?.address || text);
  if (!address) throw wrongAddress(`: ${text}`);
  return address;
}

async function findAlias({ node }: Session, address: string): Promise<string> {
  type Found = { alias_info_list: Alias[] };
  // The payment has gone out, so it counts even if this fails.
  const reply = await node!.call<Found>("get_alias_by_address", address).catch(() => undefined);
  return reply?.alias_info_list?.[0]?.alias ?? "";
}

/** Chooses enough coins to cover `costs`, the largest ones of each asset, and returns the rest to the wallet as change. */
function chooseCoins({ wallet }: Session, costs: Map<string, bigint>) {
  const inputs: string[] = [];
  const change: Output[] = [];
  const free = unspentCoins(wallet)
    .filter((coin) => isUnlocked(coin, wallet))
    .sort((a, b) => Number(b.amount - a.amount));
  for (const [assetId, cost] of costs) {
    let found = 0n;
    for (const coin of free.filter((coin) => coin.assetId === assetId)) {
      if (found >= cost) break;
      inputs.push(coin.id);
      found += coin.amount;
    }
    if (found < cost) throw new RpcError(-7, refusals.notEnoughMoney);
    const rest = { address: wallet.address, assetId, amount: found - cost, paymentId: "" };
    if (rest.amount) change.push(rest);
  }
  wallet.viewOnly?.setAside.push(...inputs);
  return { inputs, change };
}

/** A payment hides its coins among others, which come from the node. */
async function fetchDecoys({ wallet, node, control }: Session, inputs: string[]): Promise<void> {
  const { silentAssetList } = await control.behaviour();
  if (silentAssetList && wallet.usesFetchedList) await pause(ASSET_LIST_TRIES_MS);
  const request = writeEpee({
    batches: inputs.map(() => ({ input_amount: 0n })),
    height_upper_limit: BigInt(wallet.height),
    look_up_strategy: Buffer.from("LOOK_UP_STRATEGY_REGULAR_TX"),
  });
  const reply = await node!
    .request("/getrandom_outs4.bin", request)
    .then(readEpee<{ status: Buffer }>)
    .catch(() => undefined);
  if (!reply) {
    await pause(NODE_SEARCH_MS);
    throw new RpcError(-4, refusals.noNode("7266"));
  }
  const status = reply.status.toString();
  if (status !== "OK") throw transferError("get_random_outs_error", "7266", `failed: ${status}`);
}

async function broadcast({ wallet, node }: Session, transaction: Transaction): Promise<void> {
  if (transaction.inputs.length > MAX_COINS) {
    throw new RpcError(-4, refusals.tooBig);
  }
  const request = { tx_as_base64: "", tx_as_hex: serialize(transaction).toString("hex") };
  const { status } = await node!
    .request("/sendrawtransaction", toEpeeJson(request))
    .then((reply) => JSON.parse(reply.toString()) as { status: string })
    .catch(() => {
      throw new RpcError(-4, refusals.noNode("7572"));
    });
  if (status !== "OK") {
    const info = await node!.call<{ pre_hf_tx_freeze_period_active: boolean }>("getinfo");
    if (info.pre_hf_tx_freeze_period_active) throw new RpcError(-11, refusals.freeze);
    throw transferError("tx_rejected", "7576", "transaction was rejected by daemon");
  }
  wallet.pending.push(transaction);
}

async function registerAlias(session: Session, params: Record<string, unknown>) {
  const { alias, address, comment } = (params.al ?? {}) as Record<string, unknown>;
  const name = asText(alias);
  if (!splitAddress(asText(address))) throw wrongAddress();
  if (!/^[a-z0-9.-]+$/.test(name)) throw wrongAddress(" - Wrong alias name");
  if (name.length < SHORTEST_ALIAS) throw new RpcError(-9, refusals.shortAlias);
  const costs = new Map([[ZANO_ASSET_ID, ALIAS_REWARD + MINIMUM_FEE]]);
  const { inputs, change } = chooseCoins(session, costs);
  await fetchDecoys(session, inputs);
  // The id of a transaction that nobody has signed.
  if (session.wallet.viewOnly) return { tx_id: newHash() };
  const transaction: Transaction = {
    hash: newHash(),
    kind: "alias",
    inputs,
    outputs: change,
    fee: MINIMUM_FEE,
    comment: "",
    timestamp: nowInSeconds(),
    alias: { alias: name, address: asText(address), comment: asText(comment) },
  };
  await broadcast(session, transaction);
  return { tx_id: transaction.hash };
}

async function proposeSwap(session: Session, params: Record<string, unknown>) {
  const destination_address = asText(params.destination_address);
  if (!splitAddress(destination_address)) throw wrongAddress();
  const proposal = params.proposal as SwapProposal["proposal"];
  const costs = new Map<string, bigint>();
  const fee = { asset_id: ZANO_ASSET_ID, amount: proposal.fee_paid_by_a };
  for (const { asset_id, amount } of [...proposal.to_finalizer, fee]) {
    const assetId = asText(asset_id);
    costs.set(assetId, (costs.get(assetId) ?? 0n) + readAmount(amount));
  }
  const coins = chooseCoins(session, costs);
  await fetchDecoys(session, coins.inputs);
  const initiator = session.wallet.address;
  return {
    hex_raw_proposal: writeProposal({ initiator, destination_address, proposal, ...coins }),
  };
}
