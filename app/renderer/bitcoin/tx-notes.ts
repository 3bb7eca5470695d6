import { createTxNotes } from "../lib/notes/tx-notes.js";

/** Shared by all Bitcoin wallets on this computer. */
export const txNotes = createTxNotes({ storageKey: "zuderud_eviduv_bitcoin_tx_notes" });
