import { normalizeAccounts } from "../accounts/account-list.js";
import { discoverAccounts } from "../accounts/discover-accounts.js";
import { persistPayload } from "../persist-payload.js";
import { type EthereumSession, isOpen, POLL_INTERVAL_MS, updateState } from "../session.js";
import { publicAccounts } from "./balance-views.js";
import { scheduleRefresh } from "./refresh.js";
import { tokenListFor } from "./token-list.js";

/**
 * The pause before another search if only one host has answered. The others may know of more accounts once they
 * are back, or be gone for good.
 */
const REPEAT_AFTER_MS = 300_000;

/**
 * Looks for the accounts that a restored phrase was used with, until two hosts have answered. Never throws. Does
 * nothing once a search has succeeded.
 */
export async function runAccountDiscovery(session: EthereumSession): Promise<void> {
  const isWanted = () => isOpen(session) && session.payload.accountsDiscoveredAt === null;
  while (isWanted()) {
    const isAnswered = await searchOnce(session);
    if (isWanted()) await session.sleep(isAnswered ? REPEAT_AFTER_MS : POLL_INTERVAL_MS);
  }
}

/** Returns whether any endpoint answered. */
async function searchOnce(session: EthereumSession): Promise<boolean> {
  const { payload, manager } = session;
  updateState({ discoveringAccounts: true });
  try {
    const { mnemonic, passphrase = "" } = payload;
    await manager.findUpToDate();
    if (!isOpen(session)) return false;
    const { found, mayLackSome } = await discoverAccounts({
      endpoints: manager,
      mnemonic,
      passphrase,
      tokenAddresses: tokenListFor(session).map(({ address }) => address),
      stillCurrent: () => isOpen(session),
    });
    if (!isOpen(session)) return false;
    if (!mayLackSome) payload.accountsDiscoveredAt = session.now();
    addFound(session, found);
    return true;
  } catch (error) {
    console.warn("[eth] account discovery failed:", (error as Error).message);
    return false;
  } finally {
    if (isOpen(session)) updateState({ discoveringAccounts: false });
  }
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
