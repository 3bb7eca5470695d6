import { normalizeAccounts } from "../accounts/account-list.js";
import { discoverAccounts } from "../accounts/discover-accounts.js";
import { publicAccounts } from "./balance-views.js";
import { persistPayload } from "./persist-payload.js";
import { scheduleRefresh } from "./refresh.js";
import { type EthereumSession, getEthereumState, isOpen, updateState } from "./session.js";
import { tokenListFor } from "./token-list.js";

/**
 * Looks for the accounts that a restored phrase was used with. Never throws. Does nothing while a search is
 * running, or once one has succeeded.
 */
export async function runAccountDiscovery(session: EthereumSession): Promise<void> {
  const { payload, manager } = session;
  if (!isOpen(session) || payload.accountsDiscoveredAt !== null) return;
  if (getEthereumState().discoveringAccounts) return;
  updateState({ discoveringAccounts: true });
  try {
    const { mnemonic, passphrase = "" } = payload;
    const isTipKnown = await manager.findUpToDate();
    if (!isOpen(session)) return;
    const found = await discoverAccounts({
      request: manager.request,
      mnemonic,
      passphrase,
      tokenAddresses: tokenListFor(session).map(({ address }) => address),
      stillCurrent: () => isOpen(session),
    });
    if (!isOpen(session)) return;
    // If only one endpoint answers, it may lack the blocks in which other accounts were used, so the search
    // is repeated.
    if (isTipKnown) payload.accountsDiscoveredAt = session.now();
    addFound(session, found);
  } catch (error) {
    console.warn("[eth] account discovery failed:", (error as Error).message);
  }
  if (isOpen(session)) updateState({ discoveringAccounts: false });
}

function addFound(session: EthereumSession, found: readonly number[]): void {
  const { payload } = session;
  const before = payload.accounts;
  const entries = [...before, ...found.map((index) => ({ index }))];
  payload.accounts = normalizeAccounts(entries, payload.mnemonic, payload.passphrase ?? "");
  persistPayload(session);
  updateState({ accounts: publicAccounts(session) });
  const added = payload.accounts.length - before.length;
  if (added === 0) return;
  console.log(`[eth] account discovery found ${added} additional account(s)`);
  scheduleRefresh(session, 0);
}
