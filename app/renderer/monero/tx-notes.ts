import { createTxNotes } from "../lib/notes/tx-notes.js";

/** Of every Monero wallet that is opened here. */
export const txNotes = createTxNotes({ storageKey: "zuderud_eviduv_monero_tx_notes" });
