import { Dialog } from "../../lib/ui/dialog.js";
import { SecretField } from "../../lib/ui/fields.js";
import { ProgressLine } from "../../lib/ui/progress.js";
import { FormView } from "../../lib/ui/view.js";

const KEYS = [
  { key: "address", label: "Primary address", id: "skAddress" },
  { key: "viewSecret", label: "Secret view key", id: "skViewSecret" },
  { key: "viewPublic", label: "Public view key", id: "skViewPublic" },
  { key: "spendSecret", label: "Secret spend key", id: "skSpendSecret" },
  { key: "spendPublic", label: "Public spend key", id: "skSpendPublic" },
];

export function SeedBackupView() {
  return (
    <FormView
      name="seedBackup"
      title="Save your seed phrase"
      text="Write these words down in their order and keep them where nobody else finds them. They are the only way to get your wallet back, and whoever has them has your funds."
      logId="seedBackupStatus"
      actions={
        <>
          <button id="btnCopySeedBackup" class="button" type="button">
            Copy
          </button>
          <button id="btnSeedBackupContinue" class="button primary" type="button" disabled>
            Continue
          </button>
        </>
      }
    >
      <p id="seedBackupMeta" class="hint" />
      <ol id="seedBackupWords" class="seedWords" aria-label="Seed phrase" />
      <label class="checkLine">
        <input id="seedBackupAck" type="checkbox" />I have securely saved my seed phrase.
      </label>
    </FormView>
  );
}

/** The warning before the seed and the keys are shown, and the panel that shows them. */
export function SeedDialogs() {
  return (
    <>
      <Dialog
        id="seedWarningDialog"
        title="For Your Eyes Only"
        text="Never share your seed phrase or secret keys. Anyone who has them can steal your funds. View them privately with no cameras around."
        actions={
          <>
            <button class="button">Cancel</button>
            <button id="btnConfirmViewSeed" class="button primary" type="button" disabled>
              SHOW SEED & KEYS
            </button>
          </>
        }
      >
        <SecretField
          id="seedConfirmPassword"
          label="Wallet password"
          placeholder="Enter wallet password to continue"
          autocomplete="current-password"
          messageId="seedConfirmError"
        />
        <ProgressLine
          id="seedLoadingRow"
          text="Exporting seed and keys. This can take a few seconds."
        />
      </Dialog>
      <Dialog
        id="seedKeysDialog"
        title="Seed & keys"
        isWide
        actions={<button class="button">Close</button>}
      >
        <p id="seedKeysStatus" class="notice" role="alert" hidden />
        <section class="labelled">
          <h3>
            Mnemonic seed <CopyButton of="seed" label="Mnemonic seed" />
          </h3>
          <ol id="skSeedWords" class="seedWords" aria-label="Mnemonic seed" />
        </section>
        {KEYS.map(({ key, label, id }) => (
          <section class="labelled">
            <h3>
              {label} <CopyButton of={key} label={label} />
            </h3>
            <p id={id} class="mono" />
          </section>
        ))}
      </Dialog>
    </>
  );
}

function CopyButton({ of, label }: { of: string; label: string }) {
  return (
    <button class="button compact" type="button" data-copy={of} aria-label={`Copy: ${label}`}>
      Copy
    </button>
  );
}
