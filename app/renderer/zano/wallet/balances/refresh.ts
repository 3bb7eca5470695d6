// Reads the balances from the wallet program.
import { KNOWN_ASSETS, ZANO_ASSET_ID } from "../../../../contract/zano-assets.js";
import { currentRun, isWalletUnread } from "../../backend/program-state.js";
import { state, currentSession } from "../../state.js";
import { ensureAssetWhitelisted, walletRpc } from "../calls.js";
import { renderHeaderBalance } from "./header.js";
import { BALANCE_TILES, sortUnknownLast } from "./holdings.js";

/** A whole number of atomic units, as decimal text if a number can't hold it. */
type Amount = number | string;

interface WalletBalance {
  asset_info?: { asset_id?: string; ticker?: string; decimal_point?: unknown };
  total?: Amount;
  unlocked?: Amount;
  awaiting_in?: Amount;
  awaiting_out?: Amount;
}

const OFFERED = BALANCE_TILES.map(({ id }) => id).filter((id) => id !== ZANO_ASSET_ID);

/** The assets known to be on the wallet's list, for one run of the wallet program. */
let listed = { isCurrent: () => false, assetIds: new Set<string>() };

export async function refreshBalance(): Promise<void> {
  const isCurrent = currentSession();
  const { result } = await walletRpc<{ balances?: WalletBalance[] }>("getbalance");
  // Zeros would make the owner of a restored wallet think that everything is lost.
  if (!isCurrent() || isWalletUnread()) return;
  populateBalanceMaps(result?.balances ?? []);
  renderHeaderBalance();
  dispatchEvent(new Event("zuderud-eviduv:balances-updated"));
  void listAssets(OFFERED);
}

/**
 * The wallet program omits assets that aren't on the wallet's list, and a rescan empties that list. Checking
 * once per run of the program is enough. Never throws.
 */
export async function listAssets(assetIds: string[]): Promise<void> {
  if (!listed.isCurrent()) {
    const [isSameSession, isSameRun] = [currentSession(), currentRun()];
    listed = { isCurrent: () => isSameSession() && isSameRun(), assetIds: new Set() };
  }
  const { assetIds: known } = listed;
  const missing = [...new Set(assetIds)].filter(
    (assetId) => !state.balancesById.has(assetId) && !known.has(assetId),
  );
  if (!missing.length) return;
  for (const assetId of missing) known.add(assetId);
  try {
    if (await ensureAssetWhitelisted(...missing)) await refreshBalance();
  } catch {
    // The next refresh tries again.
    for (const assetId of missing) known.delete(assetId);
  }
}

function populateBalanceMaps(balances: WalletBalance[]): void {
  state.balancesById.clear();
  state.assetsById.clear();
  sortUnknownLast(balances, ({ asset_info }) => asset_info?.asset_id).forEach(addBalance);
  for (const [assetId, asset] of Object.entries(KNOWN_ASSETS)) {
    if (!state.assetsById.has(assetId)) state.assetsById.set(assetId, asset);
  }
  const zano = state.balancesById.get(ZANO_ASSET_ID);
  state.lastZanoUnlockedAtomic = zano?.unlockedAtomic ?? null;
  state.lastZanoTotalAtomic = zano?.totalAtomic ?? null;
}

function addBalance(balance: WalletBalance): void {
  const { asset_info: assetInfo = {} } = balance;
  const assetId = assetInfo.asset_id;
  if (!assetId) return;
  const { ticker = "", decimal_point } = assetInfo;
  // A faulty node must never change a known asset's decimals.
  const decimalPoint = KNOWN_ASSETS[assetId]?.decimalPoint ?? decimal_point;
  // Without decimals, any figure would be a guess.
  if (typeof decimalPoint !== "number") return;
  state.assetsById.set(assetId, { ticker, decimalPoint });
  try {
    state.balancesById.set(assetId, {
      totalAtomic: BigInt(balance.total ?? 0),
      unlockedAtomic: BigInt(balance.unlocked ?? 0),
      awaitingInAtomic: BigInt(balance.awaiting_in ?? 0),
      awaitingOutAtomic: BigInt(balance.awaiting_out ?? 0),
      assetInfo,
    });
  } catch {
    // Not a whole number: no balance is better than a wrong one.
  }
}
