// The warning before a wallet's secrets are shown, which asks for the wallet's password.
import { NO_PASSWORD } from "../../../contract/typed-password.js";
import { createLogger } from "../logger.js";
import { authorize } from "../session/password-confirm.js";
import { Dialog } from "../ui/dialog.js";
import { $, find, setText, showLine } from "../ui/dom.js";
import { SecretField } from "../ui/fields.js";
import { ProgressLine } from "../ui/progress.js";
import { runSingleFlight } from "../ui/single-flight.js";
import { HELPER_WARNING } from "./seed-panel.js";

interface SeedWarningProps {
  /** Says what others could do with the secrets. */
  text: string;
  /** The label of the button that shows the secrets. */
  confirmLabel: string;
  /** Shown while the secrets are being fetched. */
  progress: string;
}

export interface SeedWarningOptions {
  /** The password of the page's session, or null while the page is locked. */
  getSessionPassword: () => string | null;
  getWalletFile: () => string;
  /**
   * The request for the secrets contains the wallet's password. If that is typed correctly, the main process
   * needn't check it first, which would fail after a crash of the wallet program.
   */
  isPasswordSent?: boolean;
  /** Replaces the button's label while the secrets are being fetched. */
  pendingLabel?: string;
}

const LOCKED = "Unlock this wallet before viewing the seed phrase.";
const NOTHING_TYPED = "Enter your wallet password to continue.";

const log = createLogger("seed");

export function SeedWarning({ text, confirmLabel, progress }: SeedWarningProps) {
  return (
    <Dialog
      id="seedWarningDialog"
      title="For Your Eyes Only"
      text={`${text} ${HELPER_WARNING}`}
      actions={
        <>
          <button class="button">Cancel</button>
          <button id="btnConfirmViewSeed" class="button primary" type="button" disabled>
            {confirmLabel}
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
      <ProgressLine id="seedLoadingRow" text={progress} />
    </Dialog>
  );
}

/**
 * `showSecrets` is called once the password has been accepted. `isAwaited` says whether the user is still
 * waiting, and an error that it throws is shown to the user.
 */
export function createSeedWarning(
  { getSessionPassword, getWalletFile, isPasswordSent = false, pendingLabel }: SeedWarningOptions,
  showSecrets: (isAwaited: () => boolean) => Promise<void>,
) {
  const dialog = $<HTMLDialogElement>("seedWarningDialog");
  const field = $<HTMLInputElement>("seedConfirmPassword");
  const button = $<HTMLButtonElement>("btnConfirmViewSeed");
  const progress = $("seedLoadingRow");
  const showProblem = (text: string) => showLine("seedConfirmError", text);
  /** Counts the dialog's openings. Secrets fetched for one of them must not show up in the next. */
  let openings = 0;
  let isBusy = false;

  /** An empty field is right for a wallet without a password. */
  function readField(): string {
    return field.value || (getSessionPassword() === NO_PASSWORD ? NO_PASSWORD : "");
  }

  function viewSeedPhraseFlow(): void {
    if (!getSessionPassword()) return setText(find("settingsLog"), LOCKED);
    openings += 1;
    empty();
    progress.hidden = true;
    dialog.showModal();
    field.focus();
  }

  function close(): void {
    dialog.close();
    empty();
  }

  function empty(): void {
    field.value = "";
    showProblem("");
    updateSeedConfirmEnabled();
  }

  function updateSeedConfirmEnabled(): void {
    button.disabled = !readField() || isBusy;
  }

  async function handleConfirmViewSeed(): Promise<void> {
    const password = getSessionPassword();
    if (!password) return;
    const typed = readField();
    empty();
    if (!typed) {
      showProblem(NOTHING_TYPED);
      return field.focus();
    }
    const opening = openings;
    const isAwaited = () => dialog.open && opening === openings;
    try {
      const isProven = isPasswordSent && typed === password;
      const refusal = isProven ? "" : await authorize(typed, getWalletFile());
      if (!isAwaited()) return;
      if (refusal) {
        showProblem(refusal);
        return field.focus();
      }
      progress.hidden = false;
      await showSecrets(isAwaited);
    } catch (error) {
      log.warn("export failed:", error);
      if (isAwaited()) showProblem((error as Error).message);
    } finally {
      if (opening === openings) progress.hidden = true;
    }
  }

  async function confirmOnce(): Promise<void> {
    isBusy = true;
    await runSingleFlight("view-seed", handleConfirmViewSeed, {
      buttonId: button.id,
      pendingLabel,
    });
    isBusy = false;
    updateSeedConfirmEnabled();
  }

  $("btnViewSeed").addEventListener("click", viewSeedPhraseFlow);
  button.addEventListener("click", () => void confirmOnce());
  field.addEventListener("input", () => {
    showProblem("");
    updateSeedConfirmEnabled();
  });
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Enter") return;
    // Enter would press the form's first button, which is Cancel.
    event.preventDefault();
    button.click();
  });
  dialog.addEventListener("close", () => {
    // The event may arrive after the next opening.
    if (!dialog.open) empty();
  });
  return { close };
}
