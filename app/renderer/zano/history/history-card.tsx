import { Pager, RefreshButton, SearchField } from "../../lib/history/history-controls.js";
import { Card } from "../../lib/ui/card.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { TextField } from "../../lib/ui/fields.js";
import { MAX_NOTE_LENGTH, sendNoteHint } from "./tx-comment.js";

export function HistoryCard() {
  return (
    <Card
      title="History"
      isFlush
      actions={
        <>
          <SearchField
            id="historySearchInput"
            label="Search transactions"
            hint="Search notes, contacts, hashes…"
          />
          <RefreshButton id="btnRefreshHistory" />
        </>
      }
    >
      <ul id="history" />
      <div class="historyFooter">
        <label class="hint">
          <input id="hideMiningToggle" class="switch" type="checkbox" role="switch" checked />
          Hide mining txs
        </label>
        <Pager />
      </div>
    </Card>
  );
}

export function TxNoteDialog() {
  return (
    <Dialog
      id="txNoteDialog"
      title="Transaction note"
      text={sendNoteHint()}
      actions={
        <>
          <button id="btnTxNoteRemove" class="button danger">
            Remove
          </button>
          <button id="btnTxNoteCancel" class="button">
            Cancel
          </button>
          <button id="btnTxNoteSave" class="button primary">
            Save note
          </button>
        </>
      }
    >
      <TextField
        id="txNoteInput"
        label="Note"
        lines={3}
        maxLength={MAX_NOTE_LENGTH}
        placeholder="Private note for this transaction"
      />
    </Dialog>
  );
}
