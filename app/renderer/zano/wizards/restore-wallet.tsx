import { Dialog } from "../../lib/ui/dialog.js";
import { SecretField, TextField } from "../../lib/ui/fields.js";
import { WalletForm } from "./wallet-form-markup.js";

export function RestoreWalletView() {
  return (
    <WalletForm
      name="restoreWallet"
      title="Restore from Backup"
      cancelId="btnCancelRestoreWallet"
      locationId="btnSelectRestoreLocation"
      submitId="btnRestoreWalletWizard"
      submitLabel="Restore Wallet"
    >
      <TextField
        id="restoreSeedPhrase"
        label="Seed phrase"
        lines={3}
        placeholder="25 or 26 words, space-separated"
      />
      <SecretField
        id="restoreSeedPassphrase"
        label="Seed protection password (optional)"
        placeholder="Leave blank if you didn't set one when creating the wallet"
      />
    </WalletForm>
  );
}

/** Tells whether the seed protection password was used, because the form is gone by then. */
export function RestoreResultDialog() {
  return (
    <Dialog
      id="restoreResultDialog"
      title="Wallet restored"
      text={<span id="restoreResultText" />}
      actions={<button class="button primary">Got it</button>}
    />
  );
}
