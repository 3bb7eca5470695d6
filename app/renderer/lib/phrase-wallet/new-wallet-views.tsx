// The forms for new and restored wallets with a BIP39 phrase.
import type { Chain } from "../../../contract/networks.js";
import { NewWalletForm } from "../session/new-wallet-form.js";
import { Choice } from "../ui/choice.js";
import { TextField } from "../ui/fields.js";

/** The elements that can hold a secret, by view. The log may name a word of the phrase. */
export const NEW_WALLET_SECRETS = {
  addWallet: ["createPassword", "createPassword2", "createPassphrase"],
  restoreWallet: [
    "restoreSeed",
    "restorePassphrase",
    "restorePassword",
    "restorePassword2",
    "restoreLog",
  ],
} as const;

const LENGTHS = [
  { value: "12", label: "12 words" },
  { value: "24", label: "24 words" },
];

export function CreateWalletView() {
  return (
    <NewWalletForm
      form="create"
      more={
        <PassphraseField
          id="createPassphrase"
          label="Seed passphrase (optional)"
          hint="Without this exact passphrase the seed opens a different, empty wallet. It is not stored in your backup — losing it means losing the funds."
        />
      }
    >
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
    </NewWalletForm>
  );
}

interface RestoreWalletViewProps {
  chain: Chain;
  /** Says what a restored wallet searches for. */
  text?: string;
}

export function RestoreWalletView({ chain, text }: RestoreWalletViewProps) {
  return (
    <NewWalletForm
      form="restore"
      chain={chain}
      more={
        <>
          <PassphraseField
            id="restorePassphrase"
            label="Seed passphrase (optional, only if the wallet was created with one)"
            hint="This isn't the wallet's password. With a wrong passphrase, the words open a different, empty wallet."
          />
          {text && <p class="hint">{text}</p>}
        </>
      }
    >
      <TextField id="restoreSeed" label="Recovery phrase (12–24 words)" lines={3} />
    </NewWalletForm>
  );
}

/** Folded away, because most wallets have no passphrase and people mistake it for their password. */
function PassphraseField(props: { id: string; label: string; hint: string }) {
  return (
    <details>
      <summary>Advanced: BIP39 passphrase</summary>
      <TextField {...props} />
    </details>
  );
}
