// Reads the balances from the wallet program.
import { KNOWN_ASSETS, ZANO_ASSET_ID } from "../../../../bridge/zano-assets.js";
import { currentRun, isWalletUnread } from "../../backend/program-state.js";
import { state, currentSession } from "../../state.js";
import { ensureAssetWhitelisted, walletRpc } from "../calls.js";
import { renderHeaderBalance } from "./header.js";
import { BALANCE_TILES } from "./holdings.js";

/** A whole number of the smallest unit, as decimal text where a number can't hold it. */
type Amount = number | string;

interface WalletBalance {
  asset_info?: { asset_id?: string; ticker?: string; full_name?: string; decimal_point?: unknown };
  total?: Amount;
  unlocked?: Amount;
  awaiting_in?: Amount;
  awaiting_out?: Amount;
}

const OFFERED = BALANCE_TILES.map(({ id }) => id).filter((id) => id !== ZANO_ASSET_ID);

/** Whether the wallet's lists have been seen to by now. */
let areAssetsListed = () => false;

export async function refreshBalance(): Promise<void> {
  const isCurrent = currentSession();
  const { result } = await walletRpc<{ balances?: WalletBalance[] }>("getbalance");
  // Zeros would tell the owner of a restored wallet that all is lost.
  if (!isCurrent() || isWalletUnread()) return;
  populateBalanceMaps(result?.balances ?? []);
  renderHeaderBalance();
  dispatchEvent(new Event("zuderud-eviduv:balances-updated"));
  void showUnlistedAssets();
}

/**
 * The wallet program leaves out what is on none of its lists, which a rescan empties. Once in each of its
 * runs is enough.
 */
async function showUnlistedAssets(): Promise<void> {
  const missing = OFFERED.filter((assetId) => !state.balancesById.has(assetId));
  if (!missing.length || areAssetsListed()) return;
  const [isCurrent, isSameRun] = [currentSession(), currentRun()];
  areAssetsListed = () => isCurrent() && isSameRun();
  try {
    if (await ensureAssetWhitelisted(...missing)) await refreshBalance();
  } catch {
    // The next refresh tries again.
    areAssetsListed = () => false;
  }
}

function populateBalanceMaps(balances: WalletBalance[]): void {
  state.balancesById.clear();
  state.assetsById.clear();
  balances.forEach(addBalance);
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
  const known = KNOWN_ASSETS[assetId];
  const ticker = assetInfo.ticker || known?.ticker || "ASSET";
  const reported = assetInfo.decimal_point;
  // A faulty node must never shift a known asset's amounts.
  const decimalPoint = known?.decimalPoint ?? reported;
  // Any figure would be a guess.
  if (typeof decimalPoint !== "number") return;
  state.assetsById.set(assetId, {
    ticker,
    fullName: assetInfo.full_name || known?.fullName || ticker,
    decimalPoint,
  });
  try {
    state.balancesById.set(assetId, {
      totalAtomic: BigInt(balance.total ?? 0),
      unlockedAtomic: BigInt(balance.unlocked ?? 0),
      awaitingInAtomic: BigInt(balance.awaiting_in ?? 0),
      awaitingOutAtomic: BigInt(balance.awaiting_out ?? 0),
      assetInfo,
    });
  } catch {
    // No whole number: better no balance than a wrong one.
  }
}
