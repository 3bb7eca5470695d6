// The accounts of a wallet file: the addresses derived from its phrase one after the other, numbered as in other
// wallets. Only their indexes and labels are taken from the file.
import type { AccountEntry } from "../../../contract/records/ethereum.js";
import { addressesFromMnemonic, isAccountIndex } from "../keys.js";
import type { EthereumWalletPayload } from "../model.js";

export const MAX_ACCOUNTS = 20;
const MAX_LABEL_LENGTH = 40;

/** One line of limited length. An empty label becomes the default one. */
export function normalizeLabel(label: unknown, index: number): string {
  const text = typeof label === "string" ? label.trim().replace(/\s+/g, " ") : "";
  return text ? text.slice(0, MAX_LABEL_LENGTH) : `Account ${index + 1}`;
}

export function accountAt(
  mnemonic: string,
  passphrase: string,
  index: number,
  label?: string,
): AccountEntry {
  return deriveAccounts(mnemonic, passphrase, [{ index, label }])[0]!;
}

/** The accounts in order, each once and always with the first one. The list in the file may break these rules. */
export function normalizeAccounts(
  list: unknown,
  mnemonic: string,
  passphrase: string,
): AccountEntry[] {
  const labels = new Map<number, unknown>();
  for (const entry of Array.isArray(list) ? (list as unknown[]) : []) {
    const { index, label } = (entry ?? {}) as Partial<Record<keyof AccountEntry, unknown>>;
    const number = Number(index);
    if (isAccountIndex(number) && !labels.has(number)) labels.set(number, label);
  }
  if (!labels.has(0)) labels.set(0, undefined);
  const entries = [...labels].map(([index, label]) => ({ index, label }));
  return deriveAccounts(
    mnemonic,
    passphrase,
    entries.sort((a, b) => a.index - b.index),
  );
}

/** Brings a wallet file of any age up to date. Returns whether anything changed. */
export function ensureAccounts(payload: EthereumWalletPayload): boolean {
  if (typeof payload !== "object" || payload === null) {
    throw new Error("Wallet payload is missing");
  }
  const before = JSON.stringify(payload);
  const { mnemonic, passphrase = "" } = payload;
  payload.accounts = normalizeAccounts(payload.accounts, mnemonic, passphrase);
  const activeIndex = Number(payload.activeAccountIndex);
  const active = payload.accounts.find(({ index }) => index === activeIndex);
  payload.activeAccountIndex = active?.index ?? 0;
  payload.address = activeAccount(payload).address;
  return JSON.stringify(payload) !== before;
}

export function activeAccount({
  accounts,
  activeAccountIndex,
}: Pick<EthereumWalletPayload, "accounts" | "activeAccountIndex">): AccountEntry {
  return accounts.find(({ index }) => index === activeAccountIndex) ?? accounts[0]!;
}

/** Never fills a gap, so that no account is mistaken for another. */
export function nextIndex(accounts: readonly AccountEntry[]): number {
  return Math.max(-1, ...accounts.map(({ index }) => index)) + 1;
}

function deriveAccounts(
  mnemonic: string,
  passphrase: string,
  entries: readonly { index: number; label?: unknown }[],
): AccountEntry[] {
  const indexes = entries.map(({ index }) => index);
  const addresses = addressesFromMnemonic(mnemonic, passphrase, indexes);
  return entries.map(({ index, label }, place) => ({
    index,
    address: addresses[place]!,
    label: normalizeLabel(label, index),
  }));
}
