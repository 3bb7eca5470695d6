/*
 * Holds the static markup of two update dialogs. Other scripts find the elements by id, fill the
 * empty ones and open the dialogs, so an id changed here must change there too.
 */
import { Dialog } from "../ui/dialog.js";

export function WhatsNewDialog() {
  return (
    <Dialog
      id="whatsNewDialog"
      title="Wallet updated"
      actions={<button class="button primary">Got it</button>}
    >
      <p id="whatsNewVersion" />
      <ul id="whatsNewList" class="notes" />
    </Dialog>
  );
}

/**
 * Both buttons have the type `button` and submit no form, so the dialog can stay open while the
 * update is unpacked.
 */
export function UpdateReadyDialog() {
  return (
    <Dialog
      id="updateReadyDialog"
      title="Update ready"
      text={<span id="updateReadyText" />}
      actions={
        <>
          <button id="btnUpdateReadyLater" class="button" type="button">
            Later
          </button>
          <button id="btnUpdateReadyRestart" class="button primary" type="button">
            Restart & install
          </button>
        </>
      }
    />
  );
}
