import { createTxNotes } from "../lib/notes/tx-notes.js";

/** Of every Bitcoin wallet that is opened here. */
export const txNotes = createTxNotes({ storageKey: "zuderud_eviduv_bitcoin_tx_notes" });
