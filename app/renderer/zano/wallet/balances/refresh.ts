// Reads the balances from the wallet program.
import { KNOWN_ASSETS, QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../contract/zano-assets.js";
import { currentRun, isViewOnly, isWalletUnread } from "../../backend/program-state.js";
import { state, currentSession, type BalanceEntry } from "../../state.js";
import {
  type AssetInfo,
  type ListedAssets,
  listNewAssets,
  readListedAssets,
  walletRpc,
} from "../calls.js";
import { renderHeaderBalance } from "./header.js";
import { BALANCE_TILES, sortUnknownLast } from "./holdings.js";

/** A whole number of atomic units, as decimal text if a number can't hold it. */
type Amount = number | string;

interface WalletBalance {
  asset_info?: AssetInfo;
  total?: Amount;
  unlocked?: Amount;
  awaiting_in?: Amount;
  awaiting_out?: Amount;
  outs_count?: number;
  outs_amount_max?: Amount;
}

const OFFERED = BALANCE_TILES.map(({ id }) => id).filter((id) => id !== ZANO_ASSET_ID);
const EMPTY: BalanceEntry = {
  totalAtomic: 0n,
  unlockedAtomic: 0n,
  awaitingInAtomic: 0n,
  awaitingOutAtomic: 0n,
  assetInfo: null,
};

/** What is known about the wallet's list of assets, for one run of the wallet program. */
interface AssetList {
  isCurrent: () => boolean;
  isRead: Promise<void>;
  /** The assets whose balances the program reports. It omits those that the wallet doesn't hold. */
  listed: ListedAssets;
  /** The assets that are being added to the list. */
  added: Set<string>;
}

let list: AssetList | undefined;

export async function refreshBalance(): Promise<void> {
  const isCurrent = currentSession();
  // Read before the balances: an asset that is listed in between would seem to have none.
  const { listed } = await readList();
  const { result } = await walletRpc<{ balances?: WalletBalance[] }>("getbalance");
  // Zeros would make the owner of a restored wallet think that everything is lost.
  if (!isCurrent() || isWalletUnread()) return;
  state.isViewOnly = isViewOnly();
  populateBalanceMaps(result?.balances ?? [], listed);
  renderHeaderBalance();
  dispatchEvent(new Event("zuderud-eviduv:balances-updated"));
  // Each call may have to wait for a silent server, so the most important asset comes first.
  void listAssets([QUSD_ASSET_ID]).then(() => listAssets(OFFERED));
}

/** The wallet program omits assets that aren't on the wallet's list, and a rescan empties that list. Never throws. */
export async function listAssets(assetIds: string[]): Promise<void> {
  if (!assetIds.length) return;
  const own = await readList();
  const missing = [...new Set(assetIds)].filter(
    (assetId) => !own.listed.has(assetId) && !own.added.has(assetId),
  );
  if (!missing.length || !own.isCurrent()) return;
  for (const assetId of missing) own.added.add(assetId);
  try {
    const added = await listNewAssets(missing);
    own.listed = new Map([...own.listed, ...added]);
    await refreshBalance();
  } catch {
    // The next refresh tries again.
  } finally {
    for (const assetId of missing) own.added.delete(assetId);
  }
}

/** Never throws: without the list, the page still shows what the program reports. */
async function readList(): Promise<AssetList> {
  if (!list?.isCurrent()) list = createList();
  const own = list;
  await own.isRead;
  return own;
}

function createList(): AssetList {
  const [isSameSession, isSameRun] = [currentSession(), currentRun()];
  const own: AssetList = {
    isCurrent: () => isSameSession() && isSameRun(),
    isRead: readListedAssets().then(
      (listed) => void (own.listed = listed),
      // The next refresh tries again.
      () => void (own.isCurrent = () => false),
    ),
    listed: new Map(),
    added: new Set(),
  };
  return own;
}

function populateBalanceMaps(balances: WalletBalance[], listed: ListedAssets): void {
  state.balancesById.clear();
  state.assetsById.clear();
  sortUnknownLast(balances, ({ asset_info }) => asset_info?.asset_id).forEach(addBalance);
  const reported = new Set(balances.map(({ asset_info }) => asset_info?.asset_id));
  for (const { id } of BALANCE_TILES) {
    const isKnown = id === ZANO_ASSET_ID || listed.has(id);
    if (isKnown && !reported.has(id)) state.balancesById.set(id, EMPTY);
  }
  // The history still names assets that the wallet no longer holds.
  for (const [id, info] of listed) {
    if (id && !reported.has(id) && addAsset(id, info)) state.balancesById.set(id, EMPTY);
  }
  for (const [assetId, asset] of Object.entries(KNOWN_ASSETS)) {
    if (!state.assetsById.has(assetId)) state.assetsById.set(assetId, asset);
  }
  const zano = state.balancesById.get(ZANO_ASSET_ID);
  state.lastZanoUnlockedAtomic = zano?.unlockedAtomic ?? null;
  state.lastZanoTotalAtomic = zano?.totalAtomic ?? null;
}

/** Returns false for an asset without decimals: any figure would be a guess. */
function addAsset(assetId: string, { ticker = "", decimal_point }: AssetInfo): boolean {
  // A faulty node must never change a known asset's decimals.
  const decimalPoint = KNOWN_ASSETS[assetId]?.decimalPoint ?? decimal_point;
  if (typeof decimalPoint !== "number") return false;
  state.assetsById.set(assetId, { ticker, decimalPoint });
  return true;
}

function addBalance(balance: WalletBalance): void {
  const { asset_info: assetInfo = {} } = balance;
  const assetId = assetInfo.asset_id;
  if (!assetId || !addAsset(assetId, assetInfo)) return;
  try {
    state.balancesById.set(assetId, {
      totalAtomic: BigInt(balance.total ?? 0),
      unlockedAtomic: BigInt(balance.unlocked ?? 0),
      awaitingInAtomic: BigInt(balance.awaiting_in ?? 0),
      awaitingOutAtomic: BigInt(balance.awaiting_out ?? 0),
      coins: {
        count: BigInt(balance.outs_count ?? 0),
        largestAtomic: BigInt(balance.outs_amount_max ?? 0),
      },
      assetInfo,
    });
  } catch {
    // Not a whole number: no balance is better than a wrong one.
  }
}
