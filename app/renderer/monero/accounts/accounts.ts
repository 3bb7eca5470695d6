// The accounts of the open wallet. The one that the user has chosen is remembered for each wallet.
import { createListeners } from "../../lib/listeners.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import {
  currentSession,
  getActiveAccount,
  type MoneroAccount,
  onSessionChange,
  state,
} from "../state.js";
import { rpc, type RpcError } from "../wallet/rpc.js";

interface AccountsReply {
  subaddress_accounts?: {
    account_index: number;
    label?: string;
    base_address: string;
    /** Whole numbers too large for a number are text. */
    balance: number | string;
    unlocked_balance: number | string;
  }[];
}

interface NewAccount {
  account_index: number;
  address: string;
}

/** The wallet program still does later what it has no time for now. */
const BUSY_TEXT =
  "The wallet is busy and may add the account later. Look for it in the list before you try again.";
const ACTIVE_ACCOUNT_KEY = "qw_monero_active_account_v1:";

const balanceListeners = createListeners("balance");
const accountListeners = createListeners("account");

/** Called when the accounts or what they hold have been read, and when none of it is known any more. */
export const onBalanceChange = balanceListeners.add;
/** Called when the user has another account on screen. */
export const onAccountChange = accountListeners.add;

/** Accounts added and named since the page's start. */
let edits = 0;

export function initActiveAccount(): void {
  onSessionChange(() => {
    restoreActiveAccount();
    renderBalanceFigures();
  });
}

/** Also for each report of the wallet program, since the time until all is free counts down. */
export function renderBalanceFigures(): void {
  // What was read before the end of such a scan is to be read again.
  if (state.program.scanIsFullScan) state.areBalancesKnown = false;
  balanceListeners.tell();
}

/** Reads what each account holds, and its address. Fails when there is no answer; what is known stays then. */
export async function loadAccounts(): Promise<void> {
  const isCurrent = currentSession();
  const editsBefore = edits;
  const { result } = await rpc<AccountsReply>("get_accounts");
  // An answer from before an edit would undo it on the screen.
  if (!isCurrent() || edits !== editsBefore) return;
  state.accounts = (result?.subaddress_accounts ?? []).map((account) => ({
    index: account.account_index,
    label: account.label ?? "",
    baseAddress: account.base_address,
    balanceAtomic: BigInt(account.balance),
    unlockedAtomic: BigInt(account.unlocked_balance),
  }));
  state.areBalancesKnown = state.accounts.length > 0;
  // A wallet that was restored from its seed can lack accounts that it had.
  if (state.accounts.length && !getActiveAccount()) return setActiveAccount(0);
  renderBalanceFigures();
}

export function setActiveAccount(index: number): void {
  if (index === state.activeAccountIndex) return;
  Object.assign(state, { activeAccountIndex: index, history: [] });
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
  // Not read anew: a failure of that would look as if there were no new account.
  const account = { index, label: name, baseAddress, balanceAtomic: 0n, unlockedAtomic: 0n };
  editAccounts([...state.accounts, account]);
  setActiveAccount(index);
}

/** An empty label takes the account's name away. */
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

/** The same file can be named in several ways. */
function getStorageKey(): string {
  return ACTIVE_ACCOUNT_KEY + state.currentWalletFile.replaceAll("\\", "/").toLowerCase();
}
