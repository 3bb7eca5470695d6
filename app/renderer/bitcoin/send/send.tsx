import { ContactBookCard } from "../../lib/contacts/contact-book.js";
import { ContactDialog } from "../../lib/contacts/contact-dialog.js";
import { FeeCards } from "../../lib/send/fee-cards.js";
import { SendConfirmDialog, SendStatusDialog } from "../../lib/send/send-dialogs.js";
import {
  PrivateNoteField,
  RecipientField,
  SendAmountField,
  SendSummary,
} from "../../lib/send/send-fields.js";
import { View } from "../../lib/ui/view.js";

const ADDRESS_FORMS = "bc1…, 3… or 1…";

const tierTitle = (time: string) =>
  `Typically confirms in ${time}. USD is an estimate for a typical transaction — the exact fee is shown on preview.`;
const FEE_TITLES = {
  fast: tierTitle("~20 min"),
  normal: tierTitle("~1 hour"),
  slow: tierTitle("~4 hours"),
  custom: "Set your own fee rate in sat/vB.",
};

export function SendView() {
  return (
    <View
      name="send"
      title="Send"
      actions={<p class="muted">Send BTC from this wallet to any Bitcoin address.</p>}
    >
      <div id="btcRecordsNoticeSend" class="notice" hidden />
      <div class="columns">
        <SendForm />
        <SendSummary
          ticker="BTC"
          feeLabel="Network fee"
          rows={[
            { label: "Available", id: "sendBalanceMax" },
            { label: "Pending", id: "sendBalancePending", rowId: "sendBalancePendingRow" },
          ]}
          footnote="The exact fee is computed when you preview the transaction — what you approve is exactly what is broadcast. This application can't raise the fee of a payment that is stuck. Another Bitcoin wallet with the same recovery phrase can (RBF)."
        />
      </div>
      <ContactBookCard contents="Bitcoin addresses" />
    </View>
  );
}

export function SendDialogs() {
  return (
    <>
      <SendConfirmDialog
        rows={[
          { label: "Network fee", id: "confirmFee" },
          { label: "Fee rate", id: "confirmFeeRate" },
          { label: "Total debit", id: "confirmTotal", isTotal: true },
        ]}
      />
      <SendStatusDialog network="Bitcoin" />
      <ContactDialog
        addressLabel="Bitcoin address"
        placeholder={`${ADDRESS_FORMS} Bitcoin address`}
      />
    </>
  );
}

function SendForm() {
  return (
    <div class="card cardBody">
      <RecipientField placeholder={`${ADDRESS_FORMS} Bitcoin address`} />
      <SendAmountField ticker="BTC" />
      <FeeCards
        label="Fee rate"
        unit="sat/vB"
        titles={FEE_TITLES}
        customLabel="Custom fee rate in sat/vB"
      />
      <PrivateNoteField />
    </div>
  );
}
