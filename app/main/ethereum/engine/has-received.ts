import { fetchHistory } from "../history/fetch.js";
import { requireSession } from "../session.js";
import { isSearchOver } from "./find-accounts.js";

/** The page asks with every change that it sees, and the indexer limits how often it answers. */
const RETRY_AFTER_MS = 60_000;

/**
 * Whether the wallet was ever used, on any account and with any token. Null unless the indexer has answered for every
 * account, and the search for further ones is over.
 */
export async function hasReceived(): Promise<boolean | null> {
  const session = requireSession();
  if (!isSearchOver(session) || session.now() < session.usageCheckDueAt) return null;
  const { payload, chainId, proxyBase: baseUrl } = session;
  for (const { index, address } of payload.accounts) {
    const balance = payload.lastBalances?.[index];
    const { ethTxs, tokenTxs } = await fetchHistory({ baseUrl, address, chainId });
    if (!balance || !ethTxs || !tokenTxs) {
      session.usageCheckDueAt = session.now() + RETRY_AFTER_MS;
      return null;
    }
    // The indexer doesn't list ether that came from a contract.
    if (ethTxs.length > 0 || tokenTxs.length > 0 || balance.wei !== "0") return true;
  }
  return false;
}
