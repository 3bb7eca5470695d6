import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";
import { normalizeAccounts } from "../accounts/account-list.js";
import { discoverAccounts } from "../accounts/discover-accounts.js";
import type { TokenBalances } from "../balances.js";
import { hasReceivedTokens } from "../history/fetch.js";
import { persistPayload } from "../persist-payload.js";
import { type EthereumSession, getEthereumState, isOpen, updateState } from "../session.js";
import { publicAccounts, rememberBalances } from "./balance-views.js";
import { tokenListFor } from "./token-list.js";

/**
 * The pause before another search if a server hasn't answered. It may know of more accounts once it is back, or be
 * gone for good.
 */
const REPEAT_AFTER_MS = 300_000;
/** The pause if none has answered. The endpoints may be turning requests away. */
const RETRY_AFTER_MS = 60_000;
/** The indexer also has to answer for the history, and limits how often it can be asked. */
const INDEXER_PAUSE_MS = 500;

/** Called with every new balance, but searches only until all sources that are needed have answered. Never throws. */
export async function findAccounts(session: EthereumSession): Promise<void> {
  if (session.now() < session.accountSearchDueAt) return;
  session.accountSearchDueAt = Infinity;
  updateState({ discoveringAccounts: true });
  // The balance reaches the page first: deriving the addresses takes a moment.
  await nextTurn();
  if (!isOpen(session)) return;
  try {
    const isFinal = await search(session);
    if (!isFinal) session.accountSearchDueAt = session.now() + REPEAT_AFTER_MS;
  } catch (error) {
    console.warn("[eth] account discovery failed:", (error as Error).message);
    session.accountSearchDueAt = session.now() + RETRY_AFTER_MS;
  }
  if (isOpen(session)) updateState({ discoveringAccounts: false });
}

/** Whether all sources that are needed have answered. */
export function isSearchOver({ accountSearchDueAt }: EthereumSession): boolean {
  return accountSearchDueAt === Infinity && !getEthereumState().discoveringAccounts;
}

function search(session: EthereumSession): Promise<boolean> {
  const { payload, manager, proxyBase: baseUrl, chainId } = session;
  return discoverAccounts({
    endpoints: manager,
    mnemonic: payload.mnemonic,
    passphrase: payload.passphrase,
    tokenAddresses: tokenListFor(session).map(({ address }) => address),
    knownIndexes: payload.accounts.map(({ index }) => index),
    async hasReceivedTokens(address) {
      await sleep(INDEXER_PAUSE_MS, undefined, { ref: false });
      return isOpen(session) && hasReceivedTokens({ baseUrl, address, chainId });
    },
    onFound: (index, balances) => addAccount(session, index, balances),
    stillCurrent: () => isOpen(session),
  });
}

/** The account appears together with its balance, so that the total is right at once. */
function addAccount(session: EthereumSession, index: number, balances: TokenBalances): void {
  const { payload } = session;
  if (payload.accounts.some((account) => account.index === index)) return;
  const entries = [...payload.accounts, { index }];
  payload.accounts = normalizeAccounts(entries, payload.mnemonic, payload.passphrase ?? "");
  rememberBalances(session, new Map([[index, balances]]));
  persistPayload(session);
  updateState({ accounts: publicAccounts(session) });
  console.log(`[eth] account discovery found account ${index + 1}`);
}
