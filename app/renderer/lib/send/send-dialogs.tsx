import { Check } from "lucide-static";
import type { ComponentChildren } from "preact";
import { Dialog } from "../ui/dialog.js";
import { Icon } from "../ui/icon.js";
import { Summary, type SummaryRow } from "../ui/summary.js";

interface SendConfirmDialogProps {
  /** Replaces the picture that the page would fill in. */
  assetIcon?: ComponentChildren;
  /** The id of the line above the address that shows the recipient's name. It is hidden at first. */
  recipientNameId?: string;
  /** The fees and the total. */
  rows: SummaryRow[];
  /** What this network shows in addition to the rows. */
  children?: ComponentChildren;
}

/** Shows the payment as it will be sent, for the user to check. */
export function SendConfirmDialog(props: SendConfirmDialogProps) {
  const { assetIcon, recipientNameId, rows, children } = props;
  return (
    <Dialog
      id="sendConfirmDialog"
      title="Confirm Transaction"
      firstWords="confirmAddressWarning confirmRepeatWarning confirmPaid confirmRecipient"
      actions={
        <>
          <button id="btnConfirmCancel" class="button" type="button">
            Cancel
          </button>
          <button id="btnConfirmSend" class="button primary" type="button" data-busy-disable>
            Confirm & Send
          </button>
        </>
      }
    >
      <p id="confirmAddressWarning" class="notice" role="alert" hidden />
      <p id="confirmRepeatWarning" class="notice" role="alert" hidden />
      <div class="confirmHero">
        {assetIcon ?? <img id="confirmAssetIcon" class="coin" alt="" hidden />}
        <div id="confirmPaid">
          <p id="confirmAmount" class="amount" />
          <p id="confirmUsdValue" class="hint figures" />
        </div>
      </div>
      <div id="confirmRecipient" class="labelled">
        <h3>To</h3>
        <p id="confirmContactName" hidden />
        {recipientNameId && <p id={recipientNameId} hidden />}
        <p id="confirmAddress" class="mono" />
      </div>
      <Summary rows={rows} />
      {children}
      <div id="confirmNoteField" class="labelled" hidden>
        <h3 id="confirmNoteLabel">Note (private)</h3>
        <p id="confirmNote" />
        <p id="confirmNoteReach" class="hint" hidden />
      </div>
    </Dialog>
  );
}

/**
 * The body's `data-state` is "sending", "sent" or "unconfirmed". The user can't close the dialog:
 * that would look like a way to stop the payment.
 */
export function SendStatusDialog({ network }: { network: string }) {
  return (
    <dialog id="sendStatusDialog" aria-labelledby="sendStatusTitle" closedby="none">
      <div class="sendStatusBody" data-state="sending">
        <span class="spinner" />
        <Icon of={Check} />
        <h2 id="sendStatusTitle">Sending transaction…</h2>
        <p id="sendStatusDetail" class="muted" role="status">
          {`Broadcasting to the ${network} network. This usually takes a few seconds.`}
        </p>
        <p class="hint">Keep this window open until then.</p>
      </div>
    </dialog>
  );
}
