// The accounts derived from the wallet's phrase. One of them is active: everything that the wallet shows and
// signs belongs to it.
import type { AccountEntry, AccountView } from "../../../contract/records/ethereum.js";
import { accountAt, MAX_ACCOUNTS, nextIndex, normalizeLabel } from "../accounts/account-list.js";
import { walletFromMnemonic } from "../keys.js";
import { persistPayload, saveChange } from "../persist-payload.js";
import { type EthereumSession, getSession, requireSession, updateState } from "../session.js";
import { publicAccounts, publicBalance } from "./balance-views.js";
import { scheduleRefresh } from "./refresh.js";

export function getAccounts(): { accounts: AccountView[]; activeIndex: number } {
  const session = requireSession();
  return { accounts: publicAccounts(session), activeIndex: session.accountIndex };
}

export function setActiveAccount(index: number): { address: string; index: number } {
  const session = requireSession();
  const { payload, accountHolds } = session;
  const [hold] = accountHolds;
  if (hold) throw new Error(`Can't switch accounts while ${hold.reason} is in progress.`);
  const { address } = findAccount(session, index);
  if (index === session.accountIndex) return { address, index };

  const wallet = walletFromMnemonic(payload.mnemonic, payload.passphrase, index);
  session.wallet.privateKey.fill(0);
  Object.assign(session, { wallet, address, accountIndex: index });
  Object.assign(payload, { address, activeAccountIndex: index });
  // All of this belongs to the previous address.
  session.plans.clear();
  session.lastGoodHistory = null;
  session.scanBlockTimestamps = new Map();
  persistPayload(session);
  updateState({
    address,
    accountIndex: index,
    accounts: publicAccounts(session),
    balance: publicBalance(session),
    historyUnavailable: null,
  });
  scheduleRefresh(session, 0);
  return { address, index };
}

/** Adds the next account, used or not. That is how the user gets back one that left no trace on the chain. */
export function addAccount(label?: string): AccountEntry {
  const session = requireSession();
  const { payload } = session;
  const index = nextIndex(payload.accounts);
  if (index >= MAX_ACCOUNTS) {
    throw new Error(`This wallet is limited to ${MAX_ACCOUNTS} accounts`);
  }
  const account = accountAt(payload.mnemonic, payload.passphrase ?? "", index, label);
  saveAccounts(session, [...payload.accounts, account]);
  scheduleRefresh(session, 0);
  return account;
}

export function renameAccount(index: number, label: string): { index: number; label: string } {
  const session = requireSession();
  const account = findAccount(session, index);
  const renamed = { ...account, label: normalizeLabel(label, index) };
  const { accounts } = session.payload;
  saveAccounts(
    session,
    accounts.map((other) => (other === account ? renamed : other)),
  );
  return { index, label: renamed.label };
}

/**
 * Keeps the user on the active account until the returned function is called. Each operation that signs more
 * than once takes its own hold, so that the end of one doesn't release another's.
 */
export function holdActiveAccount(reason = "another operation"): () => void {
  const session = getSession();
  const hold = { reason };
  session?.accountHolds.add(hold);
  return () => session?.accountHolds.delete(hold);
}

function findAccount({ payload }: EthereumSession, index: number): AccountEntry {
  const account = payload.accounts.find((entry) => entry.index === index);
  if (!account) throw new Error("No such account");
  return account;
}

/** Otherwise the user would later miss an account that only this session knew. */
function saveAccounts(session: EthereumSession, accounts: AccountEntry[]): void {
  const failure = "The change could not be saved in the wallet file, so nothing was changed";
  saveChange(session, { accounts }, failure);
  updateState({ accounts: publicAccounts(session) });
}
