import { ContactBookCard } from "../../lib/contacts/contact-book.js";
import { ContactDialog } from "../../lib/contacts/contact-dialog.js";
import { MAX_NOTE_LENGTH } from "../../lib/notes/tx-notes.js";
import { FeeCards } from "../../lib/send/fee-cards.js";
import { SendConfirmDialog, SendStatusDialog } from "../../lib/send/send-dialogs.js";
import { Card } from "../../lib/ui/card.js";
import { TextField } from "../../lib/ui/fields.js";
import { Summary } from "../../lib/ui/summary.js";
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
        <SendSummary />
      </div>
      <ContactBookCard network="Bitcoin" />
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
      <ContactDialog network="Bitcoin" addressForms={ADDRESS_FORMS} />
    </>
  );
}

function SendForm() {
  return (
    <div class="card cardBody">
      <TextField
        id="sendAddress"
        label="To address"
        beside={<div id="sendContactPicker" class="contactPicker" hidden />}
        class="mono"
        placeholder={`${ADDRESS_FORMS} Bitcoin address`}
        autocapitalize="off"
      />
      <div class="field">
        <TextField
          id="sendAmount"
          label={
            <>
              Amount (<span id="sendAmountTicker">BTC</span>)
            </>
          }
          inputMode="decimal"
          placeholder="0.00"
          aria-describedby="sendSweepHint"
          actions={
            <>
              <span id="sendAmountEq" class="hint figures" role="status" />
              <button
                id="btnSendAmountMode"
                class="button compact"
                type="button"
                title="Toggle USD/BTC input"
              >
                BTC
              </button>
              <button id="btnSendMax" class="button compact" type="button">
                Max
              </button>
            </>
          }
        />
        <p id="sendSweepHint" class="hint" hidden>
          Sending everything — the network fee comes out of this amount.
        </p>
      </div>
      <FeeCards
        label="Fee rate"
        unit="sat/vB"
        titles={FEE_TITLES}
        customLabel="Custom fee rate in sat/vB"
      />
      <TextField
        id="sendNote"
        label="Private Note"
        lines={2}
        maxLength={MAX_NOTE_LENGTH}
        placeholder="e.g. Hardware wallet top-up — stored locally, never sent on-chain"
      />
    </div>
  );
}

function SendSummary() {
  const receives = (
    <>
      <span id="summaryAmount">0</span> <span id="summaryTicker">BTC</span>
      <div id="summaryUsdEq" class="hint" />
    </>
  );
  const fee = (
    <span id="sendSummaryFee" class="feeToCome">
      Shown on preview
    </span>
  );
  return (
    <Card title="Transaction summary">
      <Summary
        rows={[
          { label: "Recipient receives", value: receives },
          { label: "Network fee", value: fee },
          { label: "Available", id: "sendBalanceMax" },
          { label: "Pending", id: "sendBalancePending", rowId: "sendBalancePendingRow" },
        ]}
      />
      <p class="hint">
        The exact fee is computed when you preview the transaction — what you approve is exactly
        what is broadcast. Sends signal RBF, so a stuck transaction's fee can be bumped later.
      </p>
      <button id="btnSend" class="button primary" type="button">
        Send BTC
      </button>
      <div id="sendLog" class="messageLine" role="status" />
    </Card>
  );
}
