// Reads new blocks about as slowly as the real program, and logs the progress.
import { ZANO_ASSET_ID, type MinedTransaction } from "../zano-node/index.js";
import { createBlockSource } from "./fetch-blocks.js";
import { addBlock, dropBlocks, findFork, type ChainPart } from "./known-blocks.js";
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
import type { WalletState } from "./wallet-file.js";

const BLOCK_MS = 0.2;
const OWN_TRANSACTION_MS = 40;
const PROGRESS_MS = 250;
/** The slowest of the real ones. */
const SLOWEST_BLOCK_MS = 9;
/** How long a slow program works before it asks the node again. */
const SLOW_REPLY_MS = 500;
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

/** Returns the number of new blocks. Throws `PassEnded` when it has to stop before the last one. */
export async function refresh(
  session: Session,
  { thread = "", watcher }: { thread?: string; watcher?: RefreshWatcher } = {},
): Promise<number> {
  const { wallet, control } = session;
  const { scanMs = 0, crashInScan } = await control.behaviour();
  const started = performance.now();
  await fetchAssetList(session, thread);
  const { fetchBlocks, fetchPending } = createBlockSource(session, thread);
  let received = 0;
  let blockMs: number | undefined;
  for (;;) {
    const part = await fetchBlocks();
    if (crashInScan) {
      await labour(scanMs);
      process.kill(process.pid, "SIGSEGV");
    }
    if (leaveFork(session, part, thread)) continue;
    skipOldBlocks(session, part, thread);
    const from = wallet.height;
    blockMs ??= Math.max(
      scaled(BLOCK_MS),
      Math.min(scanMs / (part.height - from), SLOWEST_BLOCK_MS),
    );
    await readBlocks(session, part, { blockMs, thread, watcher });
    log(`[W:${nameOf(wallet)}] [PULL BLOCKS] ${from - 1} --> ${wallet.height - 1}`, thread);
    received += wallet.height - from;
    if (wallet.height > from) continue;
    const restMs = started + scanMs - performance.now();
    if (restMs <= 0) break;
    await labour(Math.min(restMs, SLOW_REPLY_MS));
  }
  const waiting = await fetchPending({ isAfterBlocks: received > 0 });
  wallet.pending = waiting
    .filter((transaction) => ownPart(wallet, transaction).net.length)
    .map(
      (transaction) => wallet.pending.find(({ hash }) => hash === transaction.hash) ?? transaction,
    );
  log(`[W:${nameOf(wallet)}] Refresh done, blocks received: ${received}`, thread);
  return received;
}

async function fetchAssetList({ wallet, control }: Session, thread: string): Promise<void> {
  if (!wallet.usesFetchedList) return;
  log(`Connecting to ${ASSET_LIST_HOST}, cn_timeout: 5000, rv_timeout: 5000`, thread);
  if ((await control.behaviour()).silentAssetList) {
    await pause(ASSET_LIST_TIMEOUT_MS);
    return log(`invoke_request: cannot connect to ${ASSET_LIST_HOST}`, thread);
  }
  wallet.fetchedList = await control.listedAssets();
}

/** Returns whether the wallet had read blocks that aren't on the node's chain. */
function leaveFork({ wallet }: Session, part: ChainPart, thread: string): boolean {
  const fork = findFork(wallet, part);
  if (fork === undefined) return false;
  if (fork === 1) logResync(part.height, thread);
  log(`[W:${nameOf(wallet)}] Detaching blockchain on height ${fork}`, thread);
  dropBlocks(wallet, fork);
  return true;
}

/** The node leaves out the blocks from before the wallet was created. */
function skipOldBlocks({ wallet }: Session, { start }: ChainPart, thread: string): void {
  if (start <= wallet.height) return;
  logResync(start, thread);
  log(`[W:${nameOf(wallet)}] Detaching blockchain on height 1`, thread);
  wallet.height = start;
}

const logResync = (height: number, thread: string) =>
  log(`Wallet is getting fully resynced due to lookup_item_around failed at ${height}`, thread);

interface Reading {
  blockMs: number;
  thread: string;
  watcher?: RefreshWatcher;
}

async function readBlocks(
  { wallet }: Session,
  { start, blocks, height: target }: ChainPart,
  { blockMs, thread, watcher }: Reading,
): Promise<void> {
  const step = Math.ceil(scaled(PROGRESS_MS) / blockMs);
  while (wallet.height < start + blocks.length) {
    watcher?.reached(wallet.height, target);
    const next = blocks.slice(wallet.height - start).slice(0, step);
    await labour(next.length * blockMs);
    for (const block of next) {
      addBlock(wallet, block.id);
      for (const transaction of block.transactions) {
        if (!ownPart(wallet, transaction).net.length) continue;
        wallet.pending = wallet.pending.filter(({ hash }) => hash !== transaction.hash);
        wallet.transactions.push(transaction);
        logTransaction(wallet, transaction, thread);
        watcher?.found(transaction);
        watcher?.reached(transaction.height, target);
        await labour(scaled(OWN_TRANSACTION_MS));
      }
    }
  }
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
