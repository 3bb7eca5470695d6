// The page's calls to Zano's wallet program, and the checks around them.
import { isSendOutcomeUnknown, markSendOutcomeUnknown } from "../../../contract/error-marks.js";
import type { JsonRpcReply } from "../../../contract/records/wallet-program.js";
import type { ZanoRpcFailure } from "../../../contract/records/zano.js";
import { createLogger } from "../../lib/logger.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../lib/send/send-outcome.js";
import { readProgramState } from "../backend/program-state.js";
import { currentSession, getSessionPassword } from "../state.js";

export interface WalletRpcOptions {
  /** Runs right before the call leaves the page. If it throws, the call isn't sent. */
  lastCheck?: () => void;
}

/** The program handles one call at a time, so a call may have to wait for a slow one. */
const READ_TIMEOUT_MS = 60_000;
/** Longer than the slowest payment seen: one that still completes must not be reported as failed. */
const PAYMENT_TIMEOUT_MS = 120_000;

/** Other methods use the main process's default timeout. */
const RPC_TIMEOUT_OVERRIDES = new Map([
  ["getbalance", READ_TIMEOUT_MS],
  ["getaddress", READ_TIMEOUT_MS],
  ["assets_whitelist_get", READ_TIMEOUT_MS],
  ["assets_whitelist_add", READ_TIMEOUT_MS],
  ["get_recent_txs_and_info3", READ_TIMEOUT_MS],
  ["get_recent_txs_and_info2", READ_TIMEOUT_MS],
  ["get_recent_txs_and_info", READ_TIMEOUT_MS],
  ["transfer", PAYMENT_TIMEOUT_MS],
  ["register_alias", PAYMENT_TIMEOUT_MS],
  ["ionic_swap_generate_proposal", PAYMENT_TIMEOUT_MS],
]);

const log = createLogger("wallet");

/** A call that has failed. The message is for the user. */
class FailedCall extends Error {
  /** For matching only: a node may have written a part of it. */
  readonly answer: string;

  constructor({ error, ownWords = withoutOutput(error) }: ZanoRpcFailure) {
    const isLost = isSendOutcomeUnknown(error);
    super(isLost ? markSendOutcomeUnknown(SEND_OUTCOME_UNKNOWN_TEXT) : ownWords);
    this.answer = error;
  }
}

/** Everything that was reported about the failure, for matching. No page may show it. */
export function wholeFailureText(error: unknown): string {
  if (error instanceof FailedCall) return error.answer;
  return typeof error === "string" ? error : ((error as Error | null)?.message ?? "");
}

/** The failure's own text, for matching. No page may show it. */
export const failureText = (error: unknown): string => withoutOutput(wholeFailureText(error));

/** The main process appends the backend's status and its last output, which may mention an older error. */
function withoutOutput(text: string): string {
  return text.split("simplewallet status:", 1)[0]!.trim();
}

export async function walletRpc<Result = unknown>(
  method: string,
  params: object = {},
  { lastCheck }: WalletRpcOptions = {},
): Promise<JsonRpcReply<Result>> {
  const backend = await readProgramState().catch(() => null);
  if (backend?.status !== "running") throw new Error("Wallet backend is not running yet.");

  // Nothing may be awaited between this and the call.
  lastCheck?.();
  // Otherwise the answer's data would show behind the unlock prompt.
  if (!getSessionPassword()) throw new Error("The wallet is locked.");
  log.debug("→", method);
  const timeoutMs = RPC_TIMEOUT_OVERRIDES.get(method);
  const answer = await zano.walletRpc({ method, params, ...(timeoutMs && { timeoutMs }) });
  if (!answer.ok) {
    log.warn("RPC error:", method, answer.error);
    throw new FailedCall({ ...answer, error: answer.error || "Wallet RPC error" });
  }
  log.debug("←", method, "ok");
  return answer.data as JsonRpcReply<Result>;
}

/** What the wallet program knows about an asset. */
export interface AssetInfo {
  asset_id?: string;
  ticker?: string;
  decimal_point?: unknown;
}

type Whitelist = Partial<Record<"local_whitelist" | "own_assets", AssetInfo[]>>;

/** By the assets' ids. */
export type ListedAssets = ReadonlyMap<string | undefined, AssetInfo>;

/**
 * Reads the wallet's own lists of assets: the wallet program reports no balance for any other asset. A third list, which
 * earlier runs fetched and left in the wallet's file, no longer counts.
 */
export async function readListedAssets(): Promise<ListedAssets> {
  const { result } = await walletRpc<Whitelist>("assets_whitelist_get");
  const { local_whitelist = [], own_assets = [] } = result ?? {};
  return new Map([...local_whitelist, ...own_assets].map((info) => [info.asset_id, info]));
}

/**
 * Adds assets to the wallet's list, except those that don't exist, for which it returns no more than their ids. Throws if
 * the node is away.
 */
export async function listNewAssets(assetIds: string[]): Promise<ListedAssets> {
  const isCurrent = currentSession();
  // Without its node, the program finds no assets, and a silent node blocks it.
  await zano.walletCheckNode();
  const added = new Map<string, AssetInfo>();
  let isAnyMissing = false;
  for (const asset_id of assetIds) {
    if (!isCurrent()) throw new Error("The wallet was closed.");
    const { result } = await walletRpc<{ status?: string; asset_descriptor?: AssetInfo }>(
      "assets_whitelist_add",
      { asset_id },
    );
    const isFound = result?.status === "OK";
    added.set(asset_id, { ...(isFound && result.asset_descriptor), asset_id });
    isAnyMissing ||= !isFound;
  }
  // The node may have gone away in the middle.
  if (isAnyMissing) await zano.walletCheckNode();
  return added;
}
