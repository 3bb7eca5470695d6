// The forms for a wallet of a BIP39 phrase, new or restored. `initNewWallets` drives them.
import { Choice } from "../ui/choice.js";
import { SecretField, TextField } from "../ui/fields.js";
import { FormView } from "../ui/view.js";

/** Each view, and those of its fields that hold a secret. */
export const NEW_WALLET_SECRETS = {
  addWallet: ["createPassword", "createPassword2", "createPassphrase"],
  restoreWallet: ["restoreSeed", "restorePassphrase", "restorePassword", "restorePassword2"],
} as const;

const LENGTHS = [
  { value: "12", label: "12 words" },
  { value: "24", label: "24 words" },
];

export function CreateWalletView() {
  return (
    <FormView
      name="addWallet"
      title="Create New Wallet"
      logId="createLog"
      actions={
        <>
          <button id="btnCancelAddWallet" class="button" type="button">
            Cancel
          </button>
          <button id="btnCreateConfirm" class="button primary" type="button">
            Create Wallet
          </button>
        </>
      }
    >
      <TextField id="createName" label="Wallet Name" value="wallet" />
      <div class="field">
        <span class="label">Recovery phrase length</span>
        <Choice
          id="createWordsToggle"
          label="Recovery phrase length"
          attribute="data-words"
          options={LENGTHS}
          chosen="12"
        />
      </div>
      <PasswordPair form="create" />
      <details>
        <summary>Advanced: BIP39 passphrase</summary>
        <TextField
          id="createPassphrase"
          label="Seed passphrase (optional)"
          hint="Without this exact passphrase the seed opens a different, empty wallet. It is not stored in your backup — losing it means losing the funds."
        />
      </details>
    </FormView>
  );
}

interface RestoreWalletViewProps {
  /** What a restored wallet looks for. */
  text?: string;
}

export function RestoreWalletView({ text }: RestoreWalletViewProps) {
  return (
    <FormView
      name="restoreWallet"
      title="Restore from Backup"
      logId="restoreLog"
      actions={
        <>
          <button id="btnCancelRestore" class="button" type="button">
            Cancel
          </button>
          <button id="btnRestoreConfirm" class="button primary" type="button">
            Restore Wallet
          </button>
        </>
      }
    >
      <TextField id="restoreName" label="Wallet Name" value="wallet" />
      <TextField id="restoreSeed" label="Recovery phrase (12–24 words)" lines={3} />
      <TextField
        id="restorePassphrase"
        label="Seed passphrase (optional, only if the wallet was created with one)"
      />
      <PasswordPair form="restore" />
      {text && <p class="hint">{text}</p>}
    </FormView>
  );
}

function PasswordPair({ form }: { form: string }) {
  return (
    <>
      <SecretField id={`${form}Password`} label="Set wallet password" />
      <SecretField id={`${form}Password2`} label="Confirm wallet password" />
    </>
  );
}
