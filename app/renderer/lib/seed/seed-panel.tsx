// The panel with a wallet's seed and what else only its owner may have. It holds them while it is open.
import { Dialog } from "../ui/dialog.js";
import { $, copyText, find, setText } from "../ui/dom.js";
import { renderSeedWordsInto } from "./seed-words.js";

/** One section of the panel. That of the key "seed" shows numbered words. */
export interface Secret<Key extends string = string> {
  key: Key;
  label: string;
  /** Of the element that shows it. */
  id: string;
  /** What it is good for, and who may see it. */
  hint?: string;
  /** Only to be read. */
  hasNoCopy?: boolean;
}

export interface RevealedSecrets<Key extends string> {
  values: Record<Key, string>;
  /** Why something is missing. */
  problem?: string;
  /** The seed opens the wallet only together with a passphrase. */
  passphraseProtected?: boolean;
}

interface SeedPanelProps {
  title: string;
  secrets: readonly Secret[];
  /** Wallets of this network can have a passphrase beside their seed. */
  canHavePassphrase?: boolean;
}

export function SeedPanel({ title, secrets, canHavePassphrase }: SeedPanelProps) {
  return (
    <Dialog
      id="seedKeysDialog"
      title={title}
      isWide
      actions={<button class="button">Close</button>}
    >
      <p id="seedKeysStatus" class="notice" role="alert" hidden />
      {secrets.map(({ key, label, id, hint, hasNoCopy }) => (
        <section class="labelled">
          <h3>
            {label} {!hasNoCopy && <CopyButton of={key} label={label} />}
          </h3>
          {hint && <p class="hint">{hint}</p>}
          {key === "seed" ? (
            <ol id={id} class="seedWords" aria-label={label} />
          ) : (
            <p id={id} class="mono" />
          )}
          {key === "seed" && canHavePassphrase && (
            <p id="skPassphraseNote" class="notice" hidden>
              This wallet also uses a BIP39 passphrase. The words above only open it together with
              that passphrase — back both up.
            </p>
          )}
        </section>
      ))}
    </Dialog>
  );
}

function CopyButton({ of, label }: { of: string; label: string }) {
  return (
    <button class="button compact" type="button" data-copy={of} aria-label={`Copy: ${label}`}>
      Copy
    </button>
  );
}

export function createSeedPanel<Key extends string>(secrets: readonly Secret<Key>[]) {
  const dialog = $<HTMLDialogElement>("seedKeysDialog");
  /** Empty while the panel is closed. */
  let held: Partial<Record<Key, string>> = {};

  function paint(values: typeof held, problem = "", passphraseProtected = false): void {
    held = values;
    for (const { key, id } of secrets) {
      const value = values[key] ?? "";
      if (key === "seed") renderSeedWordsInto($(id), value.match(/\S+/g) ?? []);
      else setText($(id), value);
    }
    setText($("seedKeysStatus"), problem);
    $("seedKeysStatus").hidden = !problem;
    find("skPassphraseNote")?.toggleAttribute("hidden", !passphraseProtected);
  }

  function close(): void {
    dialog.close();
    paint({});
  }

  dialog.addEventListener("close", () => {
    // The event may come after the next opening.
    if (!dialog.open) paint({});
  });
  dialog.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest<HTMLElement>("[data-copy]");
    const value = held[button?.dataset.copy as Key] ?? "";
    void copyText(value.trim(), button);
  });
  return {
    close,
    show({ values, problem, passphraseProtected }: RevealedSecrets<Key>): void {
      paint(values, problem, passphraseProtected);
      dialog.showModal();
    },
  };
}
