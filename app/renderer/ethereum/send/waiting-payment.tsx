// Asks what to do about a payment that another wallet with the same phrase seems to have sent, and that isn't in a block
// yet.
import type { EthSendPreview } from "../../../contract/records/ethereum.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { ask, renderDialog } from "../../lib/ui/show-dialog.js";

const DIALOG_ID = "waitingPaymentDialog";

/** Changes the plan if the user wants to replace that payment. Returns false if they cancel. */
export async function settleWaitingPayment(plan: EthSendPreview): Promise<boolean> {
  if (!plan.replacingPlanId) return true;
  const answer = await ask(renderDialog(<WaitingPaymentDialog />, DIALOG_ID), "after");
  if (answer === "replace") plan.planId = plan.replacingPlanId;
  return answer === "replace" || answer === "after";
}

function WaitingPaymentDialog() {
  return (
    <Dialog
      id={DIALOG_ID}
      title="Another payment may be waiting"
      actions={
        <>
          <button class="button" value="cancel">
            Cancel
          </button>
          <button class="button danger" value="replace">
            Replace it
          </button>
          <button class="button primary" value="after">
            Send after it
          </button>
        </>
      }
    >
      <p>
        One server reports a payment from this account that this wallet didn't make and that isn't
        in a block yet. Perhaps you sent it from another wallet with the same phrase. No other
        server has confirmed that.
      </p>
      <p>
        <strong>Send after it:</strong> both payments are made. If the other one is stuck, this one
        waits, too, until your next payment replaces the stuck one.
      </p>
      <p>
        <strong>Replace it:</strong> only this payment is made, and the recipient of the other one
        gets nothing. It needs a higher fee than the other one.
      </p>
    </Dialog>
  );
}
