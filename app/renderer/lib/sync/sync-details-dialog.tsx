/*
 * Lays out the panel as an empty frame whose ids must match those that `paintPanel` looks up,
 * since that function fills in the texts and shows the retry button only when a restart is
 * possible.
 */
import { Dialog } from "../ui/dialog.js";

export function SyncDetailsDialog() {
  return (
    <Dialog
      id="syncDetailsDialog"
      title="Sync status"
      actions={
        <>
          <button class="button">Close</button>
          <button id="btnSyncRetry" class="button" type="button" hidden data-busy-disable>
            Retry sync
          </button>
        </>
      }
    >
      <p class="statusLine">
        <span id="syncDetailsDot" class="statusDot" />
        <span id="syncDetailsHeadline" />
      </p>
      {/* Filled with `SummaryRows`. */}
      <dl id="syncDetailsRows" class="summary" />
      <p id="syncDetailsAdvice" class="notice" hidden />
    </Dialog>
  );
}
