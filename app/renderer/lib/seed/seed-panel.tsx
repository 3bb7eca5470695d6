// The panel with a wallet's seed and other secrets, which it holds only while it is open.
import { Dialog } from "../ui/dialog.js";
import { $, copyText, find, setText, showLine } from "../ui/dom.js";
import { renderSeedWordsInto } from "./seed-words.js";

/** One section of the panel. The one with the key "seed" shows numbered words. */
export interface Secret<Key extends string = string> {
  key: Key;
  label: string;
  /** The id of the element that shows it. */
  id: string;
  /** What it is good for, and who may see it. */
  hint?: string;
  /** The value can be read, but not copied. */
  hasNoCopy?: boolean;
}

type Values<Key extends string> = Partial<Record<Key, string>>;

export interface RevealedSecrets<Key extends string> {
  values: Values<Key>;
  /** Fetch the slower values, one after the other, and only while the panel is open. */
  later?: (() => Promise<Values<Key>>)[];
  /** Why a value is missing. */
  problem?: string;
  /** The seed opens the wallet only together with a passphrase. */
  passphraseProtected?: boolean;
}

const LOADING = "Loading…";
/** Stands after a text about the words or keys. Thieves offer help, and ask to see the victim's screen. */
export const HELPER_WARNING = "Nobody who helps you needs them. Don't share your screen now.";
export const PASSPHRASE_NOTE =
  "This wallet also uses a BIP39 passphrase. The words above only open it together with that passphrase — back both up.";

interface SeedPanelProps {
  title: string;
  secrets: readonly Secret[];
  /** Wallets of this network can have a passphrase in addition to their seed. */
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
            <>
              <p id="skWordCount" class="hint" />
              <ol id={id} class="seedWords" aria-label={label} />
            </>
          ) : (
            <p id={id} class="mono" />
          )}
          {key === "seed" && canHavePassphrase && (
            <p id="skPassphraseNote" class="notice" hidden>
              {PASSPHRASE_NOTE}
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

function paintWords(list: HTMLElement, words: string[]): void {
  renderSeedWordsInto(list, words);
  setText($("skWordCount"), words.length ? `${words.length} words, in rows:` : "");
}

export function createSeedPanel<Key extends string>(
  secrets: readonly Pick<Secret<Key>, "key" | "id">[],
) {
  const dialog = $<HTMLDialogElement>("seedKeysDialog");
  const showProblem = (problem: string) => showLine("seedKeysStatus", problem);
  /** Empty while the panel is closed. Each opening gets a new object, by which late answers are recognised. */
  let held: Values<Key> = {};

  /** `placeholder` is shown for values that haven't arrived yet. */
  function paint(values: Values<Key>, placeholder = ""): void {
    for (const { key, id } of secrets) {
      const value = values[key];
      if (value === undefined && held[key] !== undefined) continue;
      if (key === "seed") paintWords($(id), value?.match(/\S+/g) ?? []);
      else setText($(id), value ?? placeholder);
      dialog.querySelector(`[data-copy="${key}"]`)?.toggleAttribute("disabled", !value);
    }
    Object.assign(held, values);
  }

  function empty(): void {
    held = {};
    paint({});
    showProblem("");
    find("skPassphraseNote")?.toggleAttribute("hidden", true);
  }

  function close(): void {
    dialog.close();
    empty();
  }

  async function addLater(later: (() => Promise<Values<Key>>)[]): Promise<void> {
    const own = held;
    try {
      for (const [index, fetchNext] of later.entries()) {
        const values = await fetchNext();
        if (own !== held) return;
        paint(values, index < later.length - 1 ? LOADING : "");
      }
    } catch (error) {
      if (own !== held) return;
      paint({});
      showProblem((error as Error).message);
    }
  }

  dialog.addEventListener("close", () => {
    // The event may arrive after the next opening.
    if (!dialog.open) empty();
  });
  dialog.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest<HTMLElement>("[data-copy]");
    const value = held[button?.dataset.copy as Key] ?? "";
    void copyText(value.trim(), button);
  });
  return {
    close,
    show({ values, later = [], problem, passphraseProtected }: RevealedSecrets<Key>): void {
      empty();
      paint(values, later.length ? LOADING : "");
      showProblem(problem ?? "");
      find("skPassphraseNote")?.toggleAttribute("hidden", !passphraseProtected);
      dialog.showModal();
      // If the user presses Enter once more after the previous step, that must not copy the phrase.
      dialog.focus();
      void addLater(later);
    },
  };
}
