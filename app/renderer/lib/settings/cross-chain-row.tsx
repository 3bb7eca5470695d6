// Whether the main process caches the passwords of unlocked wallets, so that the user can switch between
// wallets without typing them.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import { currentChain } from "../page/current-chain.js";
import { vaultCache, vaultClear } from "../session/kept-passwords.js";
import { askPassword, PASSWORD_PROMPT_BUSY_TEXT } from "../session/password-confirm.js";
import type { Session } from "../session/session.js";
import { $ } from "../ui/dom.js";
import { showDropdown } from "../ui/dropdown.js";
import { refuseChoice } from "./saved-choice.js";
import { sayInRow } from "./settings-note.js";
import { SelectRow } from "./settings.js";

/**
 * Also the title of the password prompt. The note in unlock-notes.ts quotes these words as a
 * literal, so a new title has to be changed there too.
 */
const TITLE = "Keep unlocked across networks";
const NEEDS_WALLET = "Unlock a wallet first. Turning this on asks for that wallet's password.";
const NOT_CONFIRMED =
  "Not turned on: the wallet did not accept the password confirmation. Try again.";

const OPTIONS = [
  { value: "never", label: "Off" },
  { value: "session", label: "While app is open" },
];

/**
 * Passed to refuseChoice with every refusal, so that it has both the row's note and the function
 * that shows a configuration in the dropdown.
 */
const row = { noteId: "crossChainNote", show: showCrossChainUnlock };

export function CrossChainUnlockRow() {
  return (
    <SelectRow
      id="crossChainSelect"
      title={TITLE}
      text="After you unlock a wallet, switch to your wallets on other networks without retyping their passwords. Passwords are held in memory only and are forgotten when you lock, quit, or the wallet auto-locks. Applies to all networks."
      noteId={row.noteId}
    />
  );
}

/**
 * Any value other than "session", including a missing one, shows as Off.
 */
export function showCrossChainUnlock({ crossChainUnlock }: WindowConfiguration): void {
  showDropdown(
    $("crossChainSelect"),
    OPTIONS,
    crossChainUnlock === "session" ? "session" : "never",
  );
}

export function initCrossChainUnlock(wallet: Session["currentWallet"]): void {
  const select = $("crossChainSelect");
  select.addEventListener("change", () => {
    sayInRow(row.noteId, "");
    void (select.dataset.value === "session" ? turnOn(wallet) : turnOff());
  });
}

/**
 * The result of the save isn't needed here, since save itself reports a failure in the row.
 */
async function turnOff(): Promise<void> {
  // Clear the cache at once, even if the choice can't be saved.
  vaultClear();
  await save("never");
}

/**
 * Goes from the cheapest check to the lasting change: a wallet must be unlocked, its password
 * confirmed and the choice saved before anything is cached. Each failed step ends here with a
 * refusal, so the cache isn't filled for a setting that is off.
 */
async function turnOn(wallet: Session["currentWallet"]): Promise<void> {
  const { getPassword, getWalletFile } = wallet;
  const config = await readConfiguration().catch(() => null);
  // If the setting is already on, the question and the save are skipped and only the password is
  // cached. An unreadable configuration counts as off, so the password is asked for.
  if (config?.crossChainUnlock !== "session") {
    if (!getPassword()) return refuseChoice(row, NEEDS_WALLET);
    const answer = await askPassword({
      ...wallet,
      force: true,
      title: TITLE,
      hint: "Enter your wallet password to turn this on.",
    });
    // Only "yes" goes on. "busy" gets an explanation, while any other answer is refused with an
    // empty note.
    if (answer !== "yes") {
      return refuseChoice(row, answer === "busy" ? PASSWORD_PROMPT_BUSY_TEXT : "");
    }
    if (!(await save("session"))) return;
  }
  // Cache this wallet's password now, so that the next switch doesn't ask for it.
  vaultCache(currentChain(), getWalletFile(), getPassword() ?? "");
}

/**
 * Resolves to false instead of throwing, after the row has been told why, so callers only have to
 * decide whether to go on.
 */
async function save(crossChainUnlock: WindowConfiguration["crossChainUnlock"]): Promise<boolean> {
  try {
    await saveConfiguration({ crossChainUnlock });
    return true;
  } catch (error) {
    await refuseChoice(row, whyNotSaved(error as Error));
    return false;
  }
}

function whyNotSaved({ message }: Error): string {
  // Only the start of the message is compared, so text may follow the mark. Other messages are
  // quoted: "disk full" gives "Could not save this setting: disk full", and an empty one ends in
  // "unknown error".
  if (message.startsWith("authorization_required")) return NOT_CONFIRMED;
  return `Could not save this setting: ${message || "unknown error"}`;
}
