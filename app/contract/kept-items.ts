// What the pages store and the user can't afford to lose. The main process keeps each entry in a file, and
// accepts no other key from a page.
export const KEPT_KEYS = [
  "zuderud_eviduv_tx_notes",
  "zuderud_eviduv_shared_notes",
  "zuderud_eviduv_tx_recipients",
  "zuderud_eviduv_unknown_sends",
  "zuderud_eviduv_unsaved_seeds",
  "zuderud_eviduv_alias_registrations",
  "zuderud_eviduv_bitcoin_tx_notes",
  "zuderud_eviduv_bitcoin_contacts",
  "zuderud_eviduv_ethereum_contacts",
  "zuderud_eviduv_ethereum_tx_notes",
  "zuderud_eviduv_monero_contacts",
  "zuderud_eviduv_monero_tx_notes",
  "zuderud_eviduv_monero_answered_payments",
  "zuderud_eviduv_tx_swaps",
  "zuderud_eviduv_paid_deposits",
  "zuderud_eviduv_swaps",
  "zuderud_eviduv_bitcoin_swaps",
  "zuderud_eviduv_ethereum_swaps",
  "zuderud_eviduv_monero_swaps",
] as const;

export type KeptKey = (typeof KEPT_KEYS)[number];

/** The path of a file that is there, but can't be read at the moment. */
export interface UnreadItem {
  unreadFile: string;
}

/** A file with the user's data that makes no sense, where it is kept. */
export interface DamagedFile {
  file: string;
  isSettings: boolean;
}

/** The stored entries; a key that was never written is absent. */
export type KeptItems = Partial<Record<KeptKey, string | UnreadItem>>;
