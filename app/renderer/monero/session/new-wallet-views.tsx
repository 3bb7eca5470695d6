// The forms for a new Monero wallet and for one from its seed phrase.
import { NewWalletForm } from "../../lib/session/new-wallet-form.js";
import { TextField } from "../../lib/ui/fields.js";

/** Each view, and what holds a secret there. The log may name a word of the seed phrase. */
export const NEW_WALLET_SECRETS = {
  addWallet: ["createPassword", "createPassword2"],
  restoreWallet: ["restoreSeed", "restorePassword", "restorePassword2", "restoreLog"],
} as const;

export function CreateWalletView() {
  return <NewWalletForm form="create" />;
}

export function RestoreWalletView() {
  return (
    <NewWalletForm form="restore">
      <TextField
        id="restoreSeed"
        label="25-word seed phrase"
        placeholder="25 Monero seed words, space-separated"
        lines={3}
      />
      <TextField
        id="restoreHeight"
        label="Restore height (optional)"
        placeholder="0"
        inputMode="numeric"
        hint="The block from which on the wallet can have received funds. The scan begins there, which saves hours for a young wallet."
      />
    </NewWalletForm>
  );
}
