import { createTxNotes } from "../lib/notes/tx-notes.js";

/** Of every Ethereum wallet that is opened here. */
export const txNotes = createTxNotes({ storageKey: "zuderud_eviduv_ethereum_tx_notes" });
