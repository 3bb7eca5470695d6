// The work that follows an unlock: what the wallet view shows, and then what there is to tell the user.
import { QUSD_ASSET_ID } from "../../../bridge/zano-assets.js";
import { maybeShowUpdateReady } from "../../lib/updates/update-ready.js";
import { maybeShowWhatsNew } from "../../lib/updates/whats-new.js";
import { refreshHistory } from "../history/refresh.js";
import { getSessionPassword } from "../state.js";
import { beginWarmup } from "../unlock-state.js";
import { showBaseAddress } from "../wallet/address.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { ensureAssetWhitelisted } from "../wallet/calls.js";
import { loadPricesAndRender } from "../wallet/price-refresh.js";

const MAX_IDLE_WAIT_MS = 800;

export function queuePostUnlockWarmup(): void {
  requestIdleCallback(() => void showNews(), { timeout: MAX_IDLE_WAIT_MS });
  void loadWallet(beginWarmup());
}

/** The update is offered once the notes of the last one have been closed. */
async function showNews(): Promise<void> {
  if (!getSessionPassword()) return;
  await maybeShowWhatsNew().catch(() => {});
  await maybeShowUpdateReady();
}

async function loadWallet(isWanted: () => boolean): Promise<void> {
  await Promise.allSettled([showBaseAddress(), refreshBalance()]);
  if (!isWanted()) return;
  await Promise.allSettled([
    ensureAssetWhitelisted(QUSD_ASSET_ID),
    loadPricesAndRender(),
    refreshHistory(0),
  ]);
}
