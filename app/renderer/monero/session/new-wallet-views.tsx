// The forms that create a new Monero wallet or restore one from its seed phrase.
import { NewWalletForm } from "../../lib/session/new-wallet-form.js";
import { TextField } from "../../lib/ui/fields.js";
import { RestoreHeightField } from "./restore-height-field.js";

/** Each view's elements that can hold a secret. The log may quote a seed word. */
export const NEW_WALLET_SECRETS = {
  addWallet: ["createPassword", "createPassword2"],
  restoreWallet: ["restoreSeed", "restorePassword", "restorePassword2", "restoreLog"],
} as const;

export function CreateWalletView() {
  return <NewWalletForm form="create" />;
}

export function RestoreWalletView() {
  return (
    <NewWalletForm form="restore" chain="monero">
      <TextField
        id="restoreSeed"
        label="25-word seed phrase"
        placeholder="25 Monero seed words, space-separated"
        lines={3}
      />
      <RestoreHeightField id="restoreHeight" />
    </NewWalletForm>
  );
}
