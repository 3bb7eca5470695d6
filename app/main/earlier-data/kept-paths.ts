// Rewrites the kept items after wallets have moved. Each item names wallets in its own way.
import type { KeptKey } from "../../contract/kept-items.js";
import { walletFileIdentity } from "../../contract/wallet-file-identity.js";
import type { Follow } from "../config/setting-readers.js";

interface MovedWallets {
  follow: Follow;
  /** The wallets' present keys by their former ones. */
  keys: ReadonlyMap<string, string>;
}

/** Returns the text with the present names. Throws if it is damaged. */
type Rewrite = (text: string, moved: MovedWallets) => string;

const namesNone: Rewrite = (text) => text;

const byField: Rewrite = (text, { follow }) =>
  JSON.stringify(
    JSON.parse(text, (name, value: unknown) =>
      name === "walletFile" && typeof value === "string" ? follow(value) : value,
    ),
  );

/** Replaces the keys that `walletKeyHash` makes, wherever they are in the text. */
export const byKeyHash: Rewrite = (text, { keys }) =>
  text.replace(/"([0-9a-f]{16})"/g, (quoted, key: string) =>
    keys.has(key) ? `"${keys.get(key)}"` : quoted,
  );

/** The names of the entries are lists that begin with the wallet that paid. */
const byPayer = byEntryName((name, follow) => {
  const [walletFile, ...payment] = JSON.parse(name) as [string, ...unknown[]];
  return JSON.stringify([follow(walletFile), ...payment]);
});

export const KEPT_PATHS: Readonly<Record<KeptKey, Rewrite>> = {
  zuderud_eviduv_tx_notes: byField,
  zuderud_eviduv_shared_notes: byKeyHash,
  zuderud_eviduv_tx_recipients: namesNone,
  zuderud_eviduv_unconfirmed_payments: namesNone,
  zuderud_eviduv_unknown_sends: byPayer,
  zuderud_eviduv_unsaved_seeds: byEntryName((name, follow) => {
    const [chain, ...walletFile] = name.split(":");
    return `${chain}:${walletFileIdentity(follow(walletFile.join(":")))}`;
  }),
  zuderud_eviduv_alias_registrations: namesNone,
  zuderud_eviduv_bitcoin_tx_notes: namesNone,
  zuderud_eviduv_bitcoin_contacts: namesNone,
  zuderud_eviduv_ethereum_contacts: namesNone,
  zuderud_eviduv_ethereum_tx_notes: namesNone,
  zuderud_eviduv_monero_contacts: namesNone,
  zuderud_eviduv_monero_tx_notes: namesNone,
  zuderud_eviduv_monero_answered_payments: namesNone,
  zuderud_eviduv_tx_swaps: namesNone,
  zuderud_eviduv_paid_deposits: namesNone,
  zuderud_eviduv_paid_contacts: byPayer,
  zuderud_eviduv_swaps: byField,
  zuderud_eviduv_bitcoin_swaps: byField,
  zuderud_eviduv_ethereum_swaps: byField,
  zuderud_eviduv_monero_swaps: byField,
};

/** If a page has added an entry under the present name meanwhile, their lists are joined. */
function byEntryName(rewrite: (name: string, follow: Follow) => string): Rewrite {
  return (text, { follow }) => {
    const entries = new Map<string, unknown>();
    for (const [name, entry] of Object.entries(JSON.parse(text) as Record<string, unknown>)) {
      const next = rewrite(name, follow);
      const other = entries.get(next);
      const isList = Array.isArray(other) && Array.isArray(entry);
      entries.set(next, isList ? [...(other as unknown[]), ...(entry as unknown[])] : entry);
    }
    return JSON.stringify(Object.fromEntries(entries));
  };
}
