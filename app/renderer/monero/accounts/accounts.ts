// The open wallet's accounts. The user's chosen account is remembered for each wallet.
import { createListeners } from "../../lib/listeners.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import { rpc, type RpcError } from "../rpc.js";
import {
  currentSession,
  getActiveAccount,
  type MoneroAccount,
  onSessionChange,
  state,
} from "../state.js";

interface AccountsReply {
  subaddress_accounts?: {
    account_index: number;
    label?: string;
    base_address: string;
    /** Text if a number can't hold it. */
    balance: number | string;
    unlocked_balance: number | string;
  }[];
}

interface NewAccount {
  account_index: number;
  address: string;
}

/** A request that timed out is still carried out when the wallet program gets to it. */
const BUSY_TEXT =
  "The wallet is busy and may add the account later. Look for it in the list before you try again.";
const ACTIVE_ACCOUNT_KEY = "qw_monero_active_account_v1:";

const balanceListeners = createListeners("balance");
const accountListeners = createListeners("account");

/** Called when the accounts or their balances have been read, and when they are no longer known. */
export const onBalanceChange = balanceListeners.add;
/** Called when the user has switched to another account. */
export const onAccountChange = accountListeners.add;

/** Counts the accounts added and renamed since the page was loaded. */
let edits = 0;

export function initActiveAccount(): void {
  onSessionChange(() => {
    restoreActiveAccount();
    renderBalanceFigures();
  });
}

/** Also called with each report of the wallet program, because the time until all funds unlock counts down. */
export function renderBalanceFigures(): void {
  // Balances that were read before the end of a full scan have to be read again.
  if (state.program.scanIsFullScan) state.areBalancesKnown = false;
  balanceListeners.tell();
}

/** Loads each account's balance and address. Throws if there is no answer; the known values then stay. */
export async function loadAccounts(): Promise<void> {
  const isCurrent = currentSession();
  const editsBefore = edits;
  const { result } = await rpc<AccountsReply>("get_accounts");
  // An answer from before an edit would undo that edit on screen.
  if (!isCurrent() || edits !== editsBefore) return;
  state.accounts = (result?.subaddress_accounts ?? []).map((account) => ({
    index: account.account_index,
    label: account.label ?? "",
    baseAddress: account.base_address,
    balanceAtomic: BigInt(account.balance),
    unlockedAtomic: BigInt(account.unlocked_balance),
  }));
  state.areBalancesKnown = state.accounts.length > 0;
  // A wallet that was restored from its seed can lack accounts that it used to have.
  if (state.accounts.length && !getActiveAccount()) return setActiveAccount(0);
  renderBalanceFigures();
}

export function setActiveAccount(index: number): void {
  if (index === state.activeAccountIndex) return;
  state.activeAccountIndex = index;
  writeItem(getStorageKey(), String(index));
  renderBalanceFigures();
  accountListeners.tell();
}

/** The new account becomes the active one. */
export async function createAccount(label: string): Promise<void> {
  const isCurrent = currentSession();
  const name = label.trim();
  const { result } = await rpc<NewAccount>("create_account", name ? { label: name } : {}).catch(
    (error: RpcError) => {
      throw error.isTimeout ? new Error(BUSY_TEXT) : error;
    },
  );
  if (!result || !isCurrent()) return;
  const { account_index: index, address: baseAddress } = result;
  // The accounts aren't reloaded: if that failed, it would look as if no account had been created.
  const account = { index, label: name, baseAddress, balanceAtomic: 0n, unlockedAtomic: 0n };
  editAccounts([...state.accounts, account]);
  setActiveAccount(index);
}

/** An empty label removes the account's name. */
export async function renameAccount(index: number, label: string): Promise<void> {
  const isCurrent = currentSession();
  const name = label.trim();
  await rpc("label_account", { account_index: index, label: name });
  if (!isCurrent()) return;
  editAccounts(
    state.accounts.map((account) =>
      account.index === index ? { ...account, label: name } : account,
    ),
  );
}

export function accountDisplayLabel({ index, label }: Pick<MoneroAccount, "index" | "label">) {
  return label.trim() || `Account #${index}`;
}

function editAccounts(accounts: MoneroAccount[]): void {
  edits++;
  state.accounts = accounts;
  renderBalanceFigures();
}

function restoreActiveAccount(): void {
  const index = Number(readItem(getStorageKey()));
  state.activeAccountIndex = Number.isInteger(index) && index > 0 ? index : 0;
}

/** The same file's path can be written in several ways. */
function getStorageKey(): string {
  return ACTIVE_ACCOUNT_KEY + state.currentWalletFile.replaceAll("\\", "/").toLowerCase();
}
