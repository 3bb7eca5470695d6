// Adds the assets that the history names to the wallet's list. Without that, the wallet program reports neither
// their balances nor their names and decimals.
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { currentRun, isWalletUnread } from "../backend/program-state.js";
import { currentSession } from "../state.js";
import { listAssets } from "../wallet/balances/refresh.js";
import { readHistory } from "./recent-txs.js";
import { getTransferSubtransfers, type RecentTxs } from "./transfer.js";

/** Whether the whole history has been read for assets, in this run of the wallet program. */
let isSearched = () => false;

/** Takes an answer about the open wallet. Never throws: the next refresh tries again. */
export async function listNamedAssets(answer: RecentTxs): Promise<void> {
  // During its first scan, the wallet program has no time for this.
  if (isWalletUnread()) return;
  await listAssets(getNamedAssets(answer));
  const { transfers = [], total_transfers = Infinity } = answer;
  if (total_transfers > transfers.length && !isSearched()) void searchHistory();
}

/** An asset may have come with an old payment, and appear in no recent one. */
async function searchHistory(): Promise<void> {
  const [isSameSession, isSameRun] = [currentSession(), currentRun()];
  const isCurrent = () => isSameSession() && isSameRun();
  isSearched = isCurrent;
  try {
    // Only ZANO is mined.
    for await (const transfers of readHistory({ withMined: false })) {
      if (!isCurrent()) return;
      await listAssets(getNamedAssets({ transfers }));
    }
  } catch {
    isSearched = () => false;
  }
}

function getNamedAssets({ transfers = [] }: RecentTxs): string[] {
  return transfers
    .flatMap(getTransferSubtransfers)
    .map(({ assetId }) => assetId)
    .filter((assetId) => assetId && assetId !== ZANO_ASSET_ID);
}
