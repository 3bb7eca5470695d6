// Asks the wallet program for transfers, newest first.
import { createLogger } from "../../lib/logger.js";
import { HISTORY_PAGE_SIZE } from "../constants.js";
import { currentSession, state } from "../state.js";
import { failureText, walletRpc } from "../wallet/calls.js";
import type { RecentTxs, Transfer } from "./transfer.js";

/** The wallet program can't search, so the page reads everything. Larger batches would block other calls. */
export const SEARCH_BATCH_SIZE = 100;

const METHOD = "get_recent_txs_and_info3";
/** Throws on some transfers, so it is only used with a program that doesn't know the newer method. */
const OLDER_METHOD = "get_recent_txs_and_info2";

const log = createLogger("wallet");
let methodInUse = METHOD;

export interface BatchOptions {
  /** How many transfers to skip, including those that are filtered out. */
  offset: number;
  /** Whether the answer should include the wallet's height. */
  withHeight?: boolean;
  count?: number;
  /** By default, as the user has set it. */
  withMined?: boolean;
}

/** Returns a page's worth of transfers, or more: the program never leaves out unconfirmed ones. */
export async function fetchRecentTxs(options: BatchOptions): Promise<RecentTxs> {
  const { offset, withHeight = false, count = HISTORY_PAGE_SIZE } = options;
  const { withMined = !state.hideMiningTxs } = options;
  const method = methodInUse;
  const request = {
    count,
    offset,
    order: "FROM_END_TO_BEGIN",
    exclude_mining_txs: !withMined,
    exclude_unconfirmed: false,
    update_provision_info: withHeight,
  };
  const onlyInBlocks = { ...request, exclude_unconfirmed: true, update_provision_info: false };
  try {
    // Only the newest transfers can be unconfirmed. This comes first: new transfers that arrive between the two calls
    // would push older ones out of the second answer, and those would seem unconfirmed.
    const inBlocks = offset === 0 && (await walletRpc<RecentTxs>(method, onlyInBlocks));
    const { result = {} } = await walletRpc<RecentTxs>(method, request);
    const { transfers = [] } = result;
    const checked = inBlocks ? checkHeights(transfers, inBlocks.result?.transfers) : transfers;
    return { ...result, transfers: sortUnconfirmed(checked) };
  } catch (error) {
    const isUnknown = /method not found|-32601/i.test(failureText(error));
    if (method === OLDER_METHOD || !isUnknown) throw error;
    log.warn(`${METHOD} unavailable on this binary — falling back to v2`);
    methodInUse = OLDER_METHOD;
    return fetchRecentTxs(options);
  }
}

/**
 * The open wallet's transfers in batches, newest first. Throws if the wallet program doesn't answer, or if the
 * wallet is left meanwhile.
 */
export async function* readHistory({ withMined }: Pick<BatchOptions, "withMined">) {
  const isCurrent = currentSession();
  const seen = new Set<string | undefined>();
  for (let offset = 0, total = Infinity; offset < total;) {
    const answer = await fetchRecentTxs({ offset, count: SEARCH_BATCH_SIZE, withMined });
    if (!isCurrent()) throw new Error("The wallet was left");
    const { transfers = [], total_transfers } = answer;
    // A program that repeats itself has no older transfers.
    if (transfers.every(({ tx_hash }) => seen.has(tx_hash))) return;
    for (const { tx_hash } of transfers) seen.add(tx_hash);
    yield transfers;
    offset = getNextOffset(answer, offset, SEARCH_BATCH_SIZE);
    total = total_transfers ?? total;
  }
}

/** Returns the offset of the transfers that follow an answer's. */
export function getNextOffset(
  { last_item_index }: RecentTxs,
  offset: number,
  count = HISTORY_PAGE_SIZE,
): number {
  if (last_item_index === undefined) return offset + count;
  // The index is also 0 in an answer from beyond the last transfer, which must not lead back to the newest.
  return Math.max(last_item_index, offset) + 1;
}

/** A transfer whose block was replaced is unconfirmed again, but the program still lists it with its old height. */
function checkHeights(transfers: Transfer[], inBlocks: Transfer[] = []): Transfer[] {
  const confirmed = new Set(inBlocks.map(({ tx_hash }) => tx_hash));
  return transfers.map((transfer) =>
    confirmed.has(transfer.tx_hash) ? transfer : { ...transfer, height: 0, confirmations: 0 },
  );
}

/** Unconfirmed transfers come first, but in no order. */
export function sortUnconfirmed(transfers: Transfer[]): Transfer[] {
  const unconfirmed = transfers.filter(({ height }) => !height);
  unconfirmed.sort((a, b) => (b.timestamp ?? 0) - (a.timestamp ?? 0));
  return [...unconfirmed, ...transfers.filter(({ height }) => height)];
}
