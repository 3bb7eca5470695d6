// The Zano Companion extension: whether it may use the open wallet, and what it needs for that. The secret
// goes to the clipboard without passing through the page.
import { COMPANION_STORE_URL } from "../../../contract/build-settings.js";
import { AUTHORIZATION_REQUIRED_ERROR } from "../../../contract/error-marks.js";
import type { CompanionState } from "../../../contract/records/zano.js";
import { sayInRow } from "../../lib/settings/settings-note.js";
import { SettingsRow, SwitchRow } from "../../lib/settings/settings.js";
import { $, copyText, flashButtonText } from "../../lib/ui/dom.js";
import { TextField } from "../../lib/ui/fields.js";
import { askYesOrNo } from "../../lib/ui/question.js";
import { readProgramState } from "../backend/program-state.js";
import { restartWallet } from "../backend/restart.js";
import { mayCloseWallet } from "../session/close-question.js";
import { currentSession, getSessionPassword } from "../state.js";
import { setUiBusy } from "../views.js";
import { confirmOrExplain } from "./confirm-or-explain.js";

/**
 * Draws the Companion card and keeps its switch, port and details in step with the state that zano
 * reports. Turning the extension on first needs the user's consent and password, then stores the
 * setting, restarts a running wallet and reads the state again. Turning it off skips those
 * questions. Copying the secret asks for the password only when zano demands it. Results and
 * problems share one note in the card, and the longer changes hold the interface busy until they
 * end.
 */
const WHILE_LOCKED = "It can pay even while the wallet is locked, unless Hard lock is on.";
/**
 * Both sets of texts are spread into confirmOrExplain, which shows "locked" as a problem while the
 * wallet is locked and otherwise uses the rest for the password question.
 */
const TURN_ON = {
  title: "Turn on Zano Companion",
  hint: `Enter your wallet password to let the Zano Companion extension pay from this wallet and from every Zano wallet you open later. ${WHILE_LOCKED}`,
  locked: "Unlock the wallet to turn on Zano Companion.",
};
const COPY_SECRET = {
  title: "Copy Companion secret",
  hint: "Enter your wallet password to copy the Zano Companion secret.",
  locked: "Unlock the wallet to copy the Zano Companion secret.",
};

/**
 * Looked up at each use, so this module can load before the card is in the page.
 */
const getToggle = () => $<HTMLInputElement>("companionToggle");

export function CompanionCard() {
  return (
    <div class="card">
      <SwitchRow
        id="companionToggle"
        title="Zano Companion"
        text={`Let the Zano Companion browser extension use every Zano wallet you open, and pay from it. ${WHILE_LOCKED}`}
        noteId="companionNote"
        isHeldWhileBusy
      />
      <div id="companionDetails" hidden>
        <div class="row cardBody">
          <TextField
            id="companionPort"
            label="Wallet port"
            class="mono"
            readOnly
            actions={
              <button id="btnCopyCompanionPort" class="button compact" type="button">
                Copy
              </button>
            }
          />
        </div>
        <SettingsRow
          title="Wallet secret"
          text={
            <>
              Paste it only into the extension, which you get from{" "}
              <a href={COMPANION_STORE_URL} target="_blank">
                its store page
              </a>
              . Whoever has the secret can empty your wallet.
            </>
          }
        >
          <button id="btnCopyCompanionSecret" class="button compact" type="button">
            Copy
          </button>
          <button
            id="btnRegenCompanionSecret"
            class="button compact"
            type="button"
            data-busy-disable
          >
            New Secret
          </button>
        </SettingsRow>
      </div>
    </div>
  );
}

/**
 * The card must be in the page before this runs, since the listeners go onto its elements.
 */
export function initCompanion(): void {
  getToggle().addEventListener("change", () => void change(getToggle().checked));
  const portButton = $("btnCopyCompanionPort");
  portButton.addEventListener("click", () => {
    void copyText($<HTMLInputElement>("companionPort").value, portButton);
  });
  const secretButton = $("btnCopyCompanionSecret");
  secretButton.addEventListener("click", () => void copySecret(secretButton));
  $("btnRegenCompanionSecret").addEventListener("click", () => void replaceSecret());
}

/** If the state can't be read, the view stays as it is. */
export async function loadCompanionState(): Promise<void> {
  const answer = await zano.companionGetState().catch(() => null);
  if (answer?.ok) renderCompanionUi(answer);
}

function renderCompanionUi({ enabled, port }: CompanionState): void {
  // Setting checked from code fires no change event, so drawing the state doesn't start another
  // change.
  getToggle().checked = enabled;
  $("companionDetails").hidden = !enabled;
  $<HTMLInputElement>("companionPort").value = String(port ?? "");
}

const say = (text: string) => sayInRow("companionNote", text);
const sayProblem = (text: string) => sayInRow("companionNote", text, { problem: true });
const tellFailure = (error: unknown) => sayProblem(`Zano Companion: ${(error as Error).message}`);

/**
 * The browser has already moved the switch when this runs. A refusal or failure must therefore put
 * it back, or it would show a setting that was never made.
 */
async function change(enabled: boolean): Promise<void> {
  say("");
  if (enabled && !(await mayTurnOn())) {
    getToggle().checked = false;
    return;
  }
  setUiBusy(true, enabled ? "Enabling Zano Companion…" : "Disabling Zano Companion…");
  try {
    const answer = await zano.companionSetEnabled(enabled);
    // A refusal arrives as an answer, not as an exception. Throwing sends it down the same path as
    // a failed call.
    if (!answer.ok) throw new Error(answer.error || "Failed to update Zano Companion");
    renderCompanionUi(answer);
    // Awaited inside the try block, so the interface stays busy until the wallet's restart is
    // over.
    if (enabled) await activate();
    else say("Zano Companion disabled.");
  } catch (error) {
    // Both lines restore the opposite of what was asked: after a failed attempt to turn it on,
    // enabled is true, so the switch goes off and the details are hidden.
    getToggle().checked = !enabled;
    $("companionDetails").hidden = enabled;
    tellFailure(error);
  } finally {
    setUiBusy(false);
  }
}

/** Turning it on restarts the wallet and needs the user's permission. */
async function mayTurnOn(): Promise<boolean> {
  // The question about closing is asked only with a session password, because without one no
  // restart follows. A locked wallet falls through to confirmOrExplain, which says why it refuses.
  if (getSessionPassword() && !mayCloseWallet()) return false;
  return confirmOrExplain({ ...TURN_ON, sayProblem });
}

/** The server for the extension starts together with the wallet program. Never throws. */
async function activate(): Promise<void> {
  const backend = await readProgramState().catch(() => null);
  // A program that is still starting counts too, since it was launched before the setting changed.
  const isLive = backend?.status === "running" || backend?.status === "starting";
  // Taken before the restart, which may last a while, so that the final message can tell whether
  // the session is still the same one.
  const isCurrent = currentSession();
  try {
    if (isLive && getSessionPassword()) await restartWallet();
  } catch (error) {
    // Keeps the note to one line: "No answer\nmore output" becomes "No answer".
    const reason = (error as Error).message.trim().split("\n", 1)[0];
    // Returned and not thrown: the setting is already stored, and the catch block in change would
    // turn the switch off again.
    return sayProblem(
      `Zano Companion enabled, but the wallet did not start again: ${reason} It keeps trying, and Companion starts with it.`,
    );
  }
  // The configured port may have been taken, so the actual one can differ.
  await loadCompanionState();
  // The password is read again because the wallet may have been locked during the restart. In that
  // case the user is told to unlock, not to copy the secret.
  say(
    isLive && getSessionPassword() && isCurrent()
      ? "Zano Companion enabled. Copy the wallet secret and paste it into the extension."
      : "Zano Companion enabled. It activates when you unlock the wallet.",
  );
}

/**
 * Tries to copy at once and asks for the password only if the answer is the authorization error.
 * After a "yes" it tries once more; a second refusal of any kind is reported as a failure. If the
 * user declines, the button keeps its text.
 */
async function copySecret(button: HTMLElement): Promise<void> {
  say("");
  try {
    let answer = await zano.companionCopySecret();
    if (!answer.ok && answer.error === AUTHORIZATION_REQUIRED_ERROR) {
      if (!(await confirmOrExplain({ ...COPY_SECRET, sayProblem }))) return;
      answer = await zano.companionCopySecret();
    }
    if (!answer.ok) throw new Error(answer.error);
    flashButtonText(button, "Copied!", { variant: "success" });
  } catch (error) {
    flashButtonText(button, "Failed");
    tellFailure(error);
  }
}

/** The new secret applies from the extension's next request on. */
async function replaceSecret(): Promise<void> {
  const isSure = await askYesOrNo({
    id: "companionSecretDialog",
    title: "Generate a new wallet secret?",
    text: "You'll need to re-paste it into the Zano Companion extension, and any currently connected sessions will stop working.",
    yes: "New Secret",
    isDangerous: true,
  });
  if (!isSure) return;
  // Cleared only after the user agrees, so cancelling leaves the earlier note in place.
  say("");
  setUiBusy(true, "Regenerating wallet secret…");
  try {
    // The answer carries the state, so switch, details and port are redrawn from it without
    // another request.
    renderCompanionUi(await zano.companionRegenerate());
    say("New wallet secret generated. Re-paste it into the extension.");
  } catch (error) {
    tellFailure(error);
  } finally {
    setUiBusy(false);
  }
}
