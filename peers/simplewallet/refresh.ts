// Reads new blocks about as slowly as the real program, and logs the progress.
import { ZANO_ASSET_ID, type MinedTransaction } from "../zano-node/index.js";
import {
  describeTransaction,
  formatAmount,
  listCoins,
  ownPart,
  shownAssets,
  ZANO,
  type Coin,
} from "./ledger.js";
import { log } from "./output.js";
import { nameOf, type Session } from "./session.js";
import { labour, pause, scaled } from "./settings.js";
import { forgetBlocks, type WalletState } from "./wallet-file.js";

const BLOCK_MS = 0.2;
const OWN_TRANSACTION_MS = 40;
const PROGRESS_MS = 250;
/** A wallet that is further ahead of its node is on another chain. */
const LONGEST_REORGANISATION = 100;
const PULL_TRIES = 9;
const TRIES_BEFORE_PAUSE = 3;
const RETRY_PAUSE_MS = 3000;
const ASSET_LIST_HOST = "api.zano.org:443";
const ASSET_LIST_TIMEOUT_MS = 5000;

export interface RefreshWatcher {
  reached(height: number, target: number): void;
  found(transaction: MinedTransaction): void;
}

/** Uses ZANO's decimals for an asset that the wallet doesn't know. */
export function showAmount(wallet: WalletState, assetId: string, amount: bigint): string {
  return formatAmount(amount, shownAssets(wallet)[assetId]?.decimal_point ?? ZANO.decimal_point);
}

/** Returns the number of new blocks, or undefined when the node can't be reached. */
export async function refresh(
  session: Session,
  { thread = "", watcher }: { thread?: string; watcher?: RefreshWatcher } = {},
): Promise<number | undefined> {
  const { wallet, node } = session;
  const { scanMs = 0, crashInScan, isRefused } = await node!.behaviour();
  await fetchAssetList(session, thread);
  await findStart(session, thread);
  await leaveReplacedBlocks(session, thread);
  if (isRefused) {
    forgetBlocks(wallet);
    log("failed to get blocks, status = GENESIS_MISMATCH", thread);
    return undefined;
  }
  const first = wallet.height;
  for (;;) {
    const from = wallet.height;
    const reply = await pull(session, thread);
    if (!reply) return undefined;
    const { until, transactions, waiting, height: target } = reply;
    if (from === first && (crashInScan || target === first)) await labour(scanMs);
    if (crashInScan) process.kill(process.pid, "SIGSEGV");
    const blockMs = Math.max(scaled(BLOCK_MS), scanMs / (target - first));
    const step = Math.ceil(scaled(PROGRESS_MS) / blockMs);
    for (let next = from; next < until; next = wallet.height) {
      watcher?.reached(next, target);
      wallet.height = Math.min(next + step, until);
      await labour((wallet.height - next) * blockMs);
      for (const transaction of transactions) {
        if (transaction.height < next || transaction.height >= wallet.height) continue;
        if (!ownPart(wallet, transaction).net.length) continue;
        wallet.transactions.push(transaction);
        logTransaction(wallet, transaction, thread);
        watcher?.found(transaction);
        watcher?.reached(transaction.height, target);
        await labour(scaled(OWN_TRANSACTION_MS));
      }
    }
    log(`[W:${nameOf(wallet)}] [PULL BLOCKS] ${from - 1} --> ${until - 1}`, thread);
    wallet.pending = waiting
      .filter((transaction) => ownPart(wallet, transaction).net.length)
      .map(
        (transaction) =>
          wallet.pending.find(({ hash }) => hash === transaction.hash) ?? transaction,
      );
    if (until === from) break;
  }
  log(`[W:${nameOf(wallet)}] Refresh done, blocks received: ${wallet.height - first}`, thread);
  return wallet.height - first;
}

async function fetchAssetList({ wallet, node }: Session, thread: string): Promise<void> {
  if (!wallet.usesFetchedList) return;
  log(`Connecting to ${ASSET_LIST_HOST}, cn_timeout: 5000, rv_timeout: 5000`, thread);
  if ((await node!.behaviour()).silentAssetList) {
    await pause(ASSET_LIST_TIMEOUT_MS);
    return log(`invoke_request: cannot connect to ${ASSET_LIST_HOST}`, thread);
  }
  wallet.fetchedList = await node!.ask("listedAssets").catch(() => wallet.fetchedList);
}

/**
 * On a chain that ends far below its height, a wallet drops all it has read. One that is younger than the chain skips
 * the blocks from before it was created.
 */
async function findStart({ wallet, node }: Session, thread: string): Promise<void> {
  const height = await node!.ask("height").catch(() => wallet.height);
  if (height < wallet.height - LONGEST_REORGANISATION) {
    log(`Wallet is getting fully resynced due to lookup_item_around failed at ${height}`, thread);
    forgetBlocks(wallet);
  }
  if (wallet.height > 1) return;
  log(`[W:${nameOf(wallet)}] Reseting genesis block...`, thread);
  // As if the program had been started without `--no-white-list`.
  wallet.usesFetchedList = true;
  if (!wallet.createdAt) return;
  const start = await node!.ask("heightAt", wallet.createdAt).catch(() => 1);
  if (start <= 1) return;
  log(`Wallet is getting fully resynced due to lookup_item_around failed at ${start}`, thread);
  log(`[W:${nameOf(wallet)}] Detaching blockchain on height 1`, thread);
  wallet.height = start;
}

async function leaveReplacedBlocks({ wallet, node }: Session, thread: string): Promise<void> {
  const replacements = await node!.ask("replacements").catch(() => []);
  const height = Math.min(...replacements.slice(wallet.replacements));
  wallet.replacements = Math.max(wallet.replacements ?? 0, replacements.length);
  if (height >= wallet.height) return;
  log(`[W:${nameOf(wallet)}] Detaching blockchain on height ${height}`, thread);
  wallet.height = height;
  wallet.pending.push(...wallet.transactions.filter((transaction) => transaction.height >= height));
  wallet.transactions = wallet.transactions.filter((transaction) => transaction.height < height);
}

async function pull({ wallet, node }: Session, thread: string) {
  const request = "N8currency29COMMAND_RPC_GET_BLOCKS_FAST_TINS_20block_complete_entryEE7requestE";
  for (let tries = 1; tries <= PULL_TRIES; tries++) {
    log(`[INVOKE_BIN] --->${request}`, thread);
    const reply = await node!.ask("pull", wallet.height).catch(() => undefined);
    if (!reply) log(`Failed to invoke http request to  ${node!.address}/getblocks.bin`, thread);
    log(`[INVOKE_BIN] <---${request}`, thread);
    if (reply) return reply;
    if (tries % TRIES_BEFORE_PAUSE) continue;
    const count = tries / TRIES_BEFORE_PAUSE;
    const advice = `wait and try pull_blocks again (try_count: ${count}, blocks_fetched: 0)`;
    log(`[W:${nameOf(wallet)}] no connection to the daemon, ${advice}`, thread);
    await pause(RETRY_PAUSE_MS);
  }
  return undefined;
}

function logTransaction(wallet: WalletState, transaction: MinedTransaction, thread: string): void {
  const { spent, received } = ownPart(wallet, transaction);
  const places = listCoins(wallet).map((coin) => coin.id);
  const write = (verb: string, { id, assetId, amount }: Coin) => {
    const what = assetId === ZANO_ASSET_ID ? "native coins" : `asset ${assetId}`;
    const shown = `${showAmount(wallet, assetId, amount)} (hidden)`;
    const { hash, height } = transaction;
    const line = `${verb} ${what}, transfer #${places.indexOf(id)}, amount: ${shown}, with tx: ${hash}, at height ${height}`;
    log(`[W:${nameOf(wallet)}] ${line}`, thread);
  };
  spent.forEach((coin) => write("Spent", coin));
  received.forEach((coin) => write("Received", coin));
  const details = JSON.stringify(describeTransaction(wallet, transaction), writeAmount, 2);
  log(`[W:${nameOf(wallet)}] [MONEY SPENT]: ${details.replaceAll("\n", "\r\n")}`, thread);
}

const writeAmount = (_: string, value: unknown) =>
  typeof value === "bigint" ? Number(value) : value;
