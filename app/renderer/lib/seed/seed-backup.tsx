// The words of a new wallet, for the user to write down.
import { useLayoutEffect, useState } from "preact/hooks";
import { HELPER_WARNING, PASSPHRASE_NOTE } from "./seed-panel.js";
import { SeedWords } from "./seed-words.js";

export interface NewSeed {
  words: string[];
  /** The words open the wallet only together with a passphrase. */
  passphraseProtected?: boolean;
  /** The block from which a restored wallet has to read the chain, where restoring asks for one. */
  restoreHeight?: string;
}

interface SeedBackupProps extends NewSeed {
  /** What the surrounding page calls the words. */
  phrase?: "seed phrase" | "recovery phrase";
  /** The wallet's name, and its path or network to identify it. */
  wallet: string;
  /** Replaces "Continue" while `onSaved` runs. */
  pendingLabel?: string;
  /** Called once the user has confirmed that the words are saved. Throws with the message for the user. */
  onSaved: () => unknown;
  /** Leads back without a confirmation, where there is something to go back to. */
  onBack?: () => void;
}

const COPIED =
  "Copied, but not saved yet. Paste the words somewhere safe now: the next thing that you copy replaces them.";

let shown = 0;

/** Whether words are on screen that the user may still be writing down. */
export const isSeedBackupShown = () => shown > 0;

/** Makes the browser ask, with its own text, before the window is closed. */
function holdWindow(event: BeforeUnloadEvent): void {
  event.preventDefault();
}

/** Stands above every `SeedBackup`. */
export const introduceWords = (count: number): string =>
  `Write these ${count} words down in order and keep them hidden. They are the only way to get your wallet back, and whoever has them has your funds. ${HELPER_WARNING}`;

/** A wallet page's view for the `SeedBackup` of a new wallet. */
export function SeedBackupView() {
  return (
    <section id="seedBackupView" class="view formView hidden">
      <div class="card cardBody">
        <h1>Save your seed phrase</h1>
        <div id="seedBackup" />
      </div>
    </section>
  );
}

export function SeedBackup(props: SeedBackupProps) {
  const { phrase = "seed phrase", wallet, words, onBack } = props;
  const [isSaved, setSaved] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [message, setMessage] = useState("");

  useLayoutEffect(() => {
    shown += 1;
    addEventListener("beforeunload", holdWindow);
    return () => {
      shown -= 1;
      if (!shown) removeEventListener("beforeunload", holdWindow);
    };
  }, []);

  async function copy(): Promise<void> {
    const copying = navigator.clipboard.writeText(words.join(" "));
    setMessage(
      await copying.then(
        () => COPIED,
        () => "The words couldn't be copied.",
      ),
    );
  }

  async function goOn(): Promise<void> {
    setBusy(true);
    setMessage("");
    try {
      await props.onSaved();
    } catch (error) {
      setMessage((error as Error).message);
    } finally {
      setBusy(false);
    }
  }

  return (
    <>
      <p id="seedBackupMeta" class="hint">
        {wallet}
      </p>
      <ol id="seedBackupWords" class="seedWords" aria-label={phrase}>
        <SeedWords words={words} />
      </ol>
      {props.restoreHeight && (
        <p class="notice">
          Write down the restore height, too: <strong>{props.restoreHeight}</strong>. Without it,
          restoring the wallet can take many hours.
        </p>
      )}
      {props.passphraseProtected && <p class="notice">{PASSPHRASE_NOTE}</p>}
      <label class="checkLine">
        <input
          id="seedBackupAck"
          type="checkbox"
          checked={isSaved}
          disabled={isBusy}
          onChange={({ currentTarget }) => {
            setSaved(currentTarget.checked);
            setMessage("");
          }}
        />
        I have securely saved my {phrase}.
      </label>
      <div class="dialogButtons">
        {onBack && (
          <button class="button" type="button" disabled={isBusy} onClick={onBack}>
            Back
          </button>
        )}
        <button id="btnCopySeedBackup" class="button" type="button" onClick={() => void copy()}>
          Copy
        </button>
        <button
          id="btnSeedBackupContinue"
          class="button primary"
          type="button"
          disabled={!isSaved || isBusy}
          onClick={() => void goOn()}
        >
          {(isBusy && props.pendingLabel) || "Continue"}
        </button>
      </div>
      <div id="seedBackupStatus" class="messageLine" role="status">
        {message}
      </div>
    </>
  );
}
