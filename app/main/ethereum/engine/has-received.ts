import { fetchHistory } from "../history/fetch.js";
import { requireSession } from "../session.js";
import { isSearchOver } from "./find-accounts.js";

/**
 * Whether the wallet was ever used, on any account and with any token. Null unless the indexer has answered for every
 * account, and the search for further ones is over.
 */
export async function hasReceived(): Promise<boolean | null> {
  const session = requireSession();
  if (!isSearchOver(session)) return null;
  const { payload, chainId, proxyBase: baseUrl } = session;
  for (const { index, address } of payload.accounts) {
    const balance = payload.lastBalances?.[index];
    const { ethTxs, tokenTxs } = await fetchHistory({ baseUrl, address, chainId });
    if (!balance || !ethTxs || !tokenTxs) return null;
    // The indexer doesn't list ether that came from a contract.
    if (ethTxs.length > 0 || tokenTxs.length > 0 || balance.wei !== "0") return true;
  }
  return false;
}
