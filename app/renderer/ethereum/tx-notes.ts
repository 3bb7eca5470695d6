import { createTxNotes } from "../lib/notes/tx-notes.js";

/** Shared by all Ethereum wallets on this computer. */
export const txNotes = createTxNotes({ storageKey: "zuderud_eviduv_ethereum_tx_notes" });
