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

const tierTitle = (time: string) =>
  `${time}. USD is what the payment will probably cost — the exact maximum is shown on preview.`;
const FEE_TITLES = {
  fast: tierTitle("Usually included in the next block (~15 s)"),
  normal: tierTitle("Usually confirms within ~30 seconds"),
  slow: tierTitle("May wait a few blocks (~1–2 min) when the network is busy"),
  custom: "Set your own max fee per gas in gwei — the cap on what the transaction can pay.",
};

export function SendView() {
  return (
    <View
      name="send"
      title="Send"
      actions={
        <p class="muted">
          Send ETH or tokens from this wallet to any Ethereum address or ENS name.
        </p>
      }
    >
      <div class="columns">
        <SendForm />
        <SendSummary
          ticker="ETH"
          feeLabel="Max network fee"
          rows={[
            { label: "Available", id: "sendBalanceMax" },
            { label: "ETH for gas", id: "sendGasBalance", rowId: "sendGasRow" },
          ]}
          footnote="The maximum fee is frozen when you preview the transaction — what you approve is the most it can ever cost. The actual fee at inclusion is usually lower; the difference stays in your wallet."
        />
      </div>
      <ContactBookCard contents="Ethereum addresses" />
    </View>
  );
}

export function SendDialogs() {
  return (
    <>
      <SendConfirmDialog
        assetIcon={<span id="confirmAssetIcon" />}
        recipientNameId="confirmEnsLine"
        rows={[
          { label: "Likely network fee", id: "confirmLikelyFee" },
          { label: "Max network fee", id: "confirmFee" },
          { label: "Gas", id: "confirmFeeRate" },
          { label: "Max total debit", id: "confirmTotal", isTotal: true },
        ]}
      >
        <p id="confirmGasNote" class="hint" hidden />
      </SendConfirmDialog>
      <SendStatusDialog network="Ethereum" />
      <ContactDialog addressLabel="Ethereum address" placeholder="0x… Ethereum address" />
    </>
  );
}

function SendForm() {
  return (
    <div class="card cardBody">
      <RecipientField
        placeholder="0x… address or ENS name (name.eth)"
        hint={<span id="sendEnsHint" role="status" hidden />}
      />
      <SendAmountField ticker="ETH">
        <div id="sendAssetSelect" class="assetDropdownWrapper" role="group" aria-label="Asset" />
      </SendAmountField>
      <div class="field">
        <FeeCards
          label="Fee priority"
          unit="gwei"
          titles={FEE_TITLES}
          customLabel="Custom max fee per gas in gwei"
        />
        <p id="sendNewAccountHint" class="hint" role="status" hidden />
        <p id="sendGasHint" class="hint" hidden />
      </div>
      <PrivateNoteField />
    </div>
  );
}
