/*
 * Draws the view in which the user writes down a seed phrase, and the dialogs that show the seed
 * and keys on request. The components contain no secrets themselves: they provide elements with
 * fixed ids for other code to fill. `SECRETS` ties each secret to its label and element id.
 */
import { SeedPanel } from "../../lib/seed/seed-panel.js";
import { SeedWarning } from "../../lib/seed/seed-warning.js";
import { FormView } from "../../lib/ui/view.js";

/** What the panel shows, in its order. */
export const SECRETS = [
  { key: "seed", label: "Mnemonic seed", id: "skSeedWords" },
  { key: "address", label: "Primary address", id: "skAddress" },
  { key: "viewSecret", label: "Secret view key", id: "skViewSecret" },
  { key: "viewPublic", label: "Public view key", id: "skViewPublic" },
  { key: "spendSecret", label: "Secret spend key", id: "skSpendSecret" },
  { key: "spendPublic", label: "Public spend key", id: "skSpendPublic" },
] as const;

/**
 * The line above the words and the list itself start empty, and Continue starts disabled, so the
 * user can't go on until other code enables it. The list is an ordered one because the words must
 * be kept in their order.
 */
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

/**
 * The panel takes its rows from `SECRETS`, so a further secret needs an entry there, with a key
 * and an element id of its own.
 */
export function SeedDialogs() {
  return (
    <>
      <SeedWarning
        text="Never share your seed phrase or secret keys. Anyone who has them can steal your funds. View them privately with no cameras around."
        confirmLabel="SHOW SEED & KEYS"
        progress="Exporting seed and keys. This can take a few seconds."
      />
      <SeedPanel title="Seed & keys" secrets={SECRETS} />
    </>
  );
}
