import { ContactBookCard } from "../../lib/contacts/contact-book.js";
import { ContactDialog } from "../../lib/contacts/contact-dialog.js";
import { SendConfirmDialog, SendStatusDialog } from "../../lib/send/send-dialogs.js";
import {
  PrivateNoteField,
  RecipientField,
  SendAmountField,
  SendSummary,
} from "../../lib/send/send-fields.js";
import { View } from "../../lib/ui/view.js";
import { FEE_TEXT } from "../constants.js";

const ADDRESS_FORMS = "4… or 8…";

export function SendView() {
  return (
    <View
      name="send"
      title="Send"
      actions={<p class="muted">Send XMR from this wallet to any Monero address.</p>}
    >
      <div class="columns">
        <SendForm />
        <SendSummary
          ticker="XMR"
          feeLabel="Network fee"
          feeText={FEE_TEXT}
          rows={[
            { label: "Available", id: "sendBalanceMax" },
            { label: "Pending", id: "sendBalancePending", rowId: "sendBalancePendingRow" },
          ]}
          footnote="Network fee is estimated by monero-wallet-rpc when the transaction is submitted."
        />
      </div>
      <ContactBookCard contents="Monero addresses" />
    </View>
  );
}

export function SendDialogs() {
  return (
    <>
      <SendConfirmDialog
        rows={[
          { label: "From", id: "confirmWallet" },
          { label: "Network fee", value: FEE_TEXT },
        ]}
      />
      <SendStatusDialog network="Monero" />
      <ContactDialog
        addressLabel="Monero address"
        placeholder={`${ADDRESS_FORMS} Monero address`}
      />
    </>
  );
}

function SendForm() {
  return (
    <div class="card cardBody">
      <RecipientField placeholder={`${ADDRESS_FORMS} Monero address`} />
      <SendAmountField ticker="XMR" />
      <p id="sendManyCoins" class="hint" role="status" hidden />
      <PrivateNoteField />
    </div>
  );
}
