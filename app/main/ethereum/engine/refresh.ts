// Keeps what the page sees of the open wallet in step with the chain.
import type { BalanceSnapshot } from "../../../contract/records/ethereum.js";
import type { OfflineError } from "../../ethereum-rpc/offline-error.js";
import { redactEndpoint } from "../../redact-endpoint.js";
import { withTimeLimit } from "../../time-limit.js";
import { fetchBalances, fetchOwnerBalances, type TokenBalances } from "../balances.js";
import { followUpAll } from "../pending/follow-up.js";
import {
  type EthereumSession,
  getEthereumState,
  getSession,
  isCurrent,
  isOpen,
  REFRESH_DEBOUNCE_MS,
  requireSession,
  updateState,
} from "../session.js";
import {
  publicAccounts,
  publicBalance,
  publishBalance,
  rememberBalances,
} from "./balance-views.js";
import { findAccounts } from "./find-accounts.js";
import { tokenListFor } from "./token-list.js";

/** How often a wallet that can do nothing before the next block looks for it. */
const AWAIT_BLOCK_EVERY_MS = 4_000;
/** How long the news of pending transactions waits for the balances, and then the balances for the news. */
const WAIT_LIMIT_MS = 2_000;

/** Does nothing if a refresh is already scheduled. */
export function scheduleRefresh(session: EthereumSession, delayMs = REFRESH_DEBOUNCE_MS): void {
  if (!isOpen(session) || session.refreshTimer) return;
  session.refreshTimer = setTimeout(() => {
    session.refreshTimer = null;
    void refresh(session);
  }, delayMs).unref();
}

/** The page shows a change of the list at once, since reading the balances can take long or fail. */
export function publishTokenList(): void {
  const session = getSession();
  if (!session) return;
  updateState({ balance: publicBalance(session) });
  scheduleRefresh(session, 0);
}

/** Null if there is no balance yet, which isn't 0. */
export async function refreshBalances(): Promise<
  (BalanceSnapshot & { accountIndex: number }) | null
> {
  await refresh(requireSession());
  const { balance, accountIndex } = getEthereumState();
  return balance && accountIndex !== null ? { ...balance, accountIndex } : null;
}

/** Never throws. If one is already running, another follows it, without the caller waiting. */
async function refresh(session: EthereumSession): Promise<void> {
  if (!isOpen(session)) return;
  if (session.refreshBusy) {
    session.refreshAgain = true;
    return;
  }
  session.refreshBusy = true;
  try {
    updateState({ refreshing: true });
    await session.manager.findUpToDate();
    if (!isOpen(session)) return;
    const reading = readBalances(session);
    // Balances can include a payment that the news from a moment earlier calls pending, which would subtract it again.
    // But one request that hangs must not keep the rest from the page.
    const followUp = withTimeLimit(reading, WAIT_LIMIT_MS)
      .catch(() => {})
      .then(() => (isOpen(session) ? followUpAll(session) : undefined));
    await Promise.all([
      followUp,
      showBalances(session, reading, followUp),
      showOtherAccounts(session),
    ]);
    // With a slow endpoint, the news of pending payments comes after the balances.
    publishBalance(session);
  } finally {
    session.refreshBusy = false;
    if (session.refreshAgain) {
      session.refreshAgain = false;
      scheduleRefresh(session);
    }
  }
}

async function readBalances(session: EthereumSession): Promise<[height: number, TokenBalances]> {
  const { address, manager } = session;
  const tokenAddresses = tokenListFor(session).map((token) => token.address);
  return Promise.all([
    manager.readHeight(),
    fetchBalances(manager.request, { owner: address, tokenAddresses }),
  ]);
}

async function showBalances(
  session: EthereumSession,
  reading: ReturnType<typeof readBalances>,
  followUp: Promise<void>,
): Promise<void> {
  const { accountIndex, manager } = session;
  try {
    const [blockNumber, balances] = await reading;
    await withTimeLimit(followUp, WAIT_LIMIT_MS).catch(() => {});
    if (!isCurrent(session, accountIndex)) return;
    rememberBalances(session, new Map([[accountIndex, balances]]));
    updateState({
      status: "running",
      refreshing: false,
      blockNumber,
      outdatedSince: manager.outdatedSince,
      endpoint: redactEndpoint(manager.currentEndpoint),
      balance: publicBalance(session),
      accounts: publicAccounts(session),
      lastError: null,
      isWaitingForBlock: false,
      wrongDate: undefined,
    });
    void findAccounts(session);
  } catch (error) {
    if (!isOpen(session)) return;
    const {
      message: lastError,
      isWaitingForBlock = false,
      wrongDate,
    } = error as Error & Partial<OfflineError>;
    updateState({ refreshing: false, lastError, isWaitingForBlock, wrongDate });
    if (isWaitingForBlock) scheduleRefresh(session, AWAIT_BLOCK_EVERY_MS);
  }
}

async function showOtherAccounts(session: EthereumSession): Promise<void> {
  const { manager, payload, accountIndex } = session;
  const others = payload.accounts.filter(({ index }) => index !== accountIndex);
  if (others.length === 0) return;
  try {
    const owners = others.map(({ address }) => address);
    const tokenAddresses = tokenListFor(session).map(({ address }) => address);
    const balances = await fetchOwnerBalances(manager.request, { owners, tokenAddresses });
    if (!isOpen(session)) return;
    rememberBalances(session, new Map(others.map(({ index }, at) => [index, balances[at]!])));
    updateState({ accounts: publicAccounts(session) });
  } catch (error) {
    if (!isOpen(session)) return;
    console.warn("[eth] per-account balance read failed:", (error as Error).message);
  }
}
