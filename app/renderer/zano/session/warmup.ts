// The work that follows an unlock: loading the wallet view, and then any news for the user.
import { queueNewsAfterUnlock } from "../../lib/session/news-after-unlock.js";
import { loadContacts } from "../contacts/contact-list.js";
import { refreshHistory } from "../history/refresh.js";
import { offerContactsSync } from "../notes/contacts-question.js";
import { syncNotes } from "../notes/sync.js";
import { isUnlocked } from "../state.js";
import { beginWarmup } from "../unlock-state.js";
import { showBaseAddress } from "../wallet/address.js";
import { refreshPrices } from "../wallet/asset-price.js";
import { refreshBalance } from "../wallet/balances/refresh.js";

export function queuePostUnlockWarmup(): void {
  queueNewsAfterUnlock(isUnlocked);
  void loadWallet();
}

/** Loads everything that the wallet view shows. */
export async function loadWallet(): Promise<void> {
  const isWanted = beginWarmup();
  await Promise.allSettled([showBaseAddress(), refreshBalance(), loadContacts()]);
  if (!isWanted()) return;
  void refreshPrices();
  await refreshHistory(0).catch(() => {});
  if (isWanted()) void syncNotes().then(offerContactsSync);
}
