import { createTxNotes } from "../lib/notes/tx-notes.js";

/** Shared by all Monero wallets on this computer. */
export const txNotes = createTxNotes({ storageKey: "zuderud_eviduv_monero_tx_notes" });
