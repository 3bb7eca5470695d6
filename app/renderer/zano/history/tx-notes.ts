// The notes of all Zano wallets lie together, so each tells which wallet wrote it.
import { createTxNotes } from "../../lib/notes/tx-notes.js";
import { state } from "../state.js";

export const txNotes = createTxNotes({
  storageKey: "zuderud_eviduv_tx_notes",
  getWalletFile: () => state.currentWalletFile,
});
export const { getTxNote, setTxNote } = txNotes;
