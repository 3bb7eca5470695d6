// The row in Settings that shares the wallet's notes.
import { askPassword, PASSWORD_PROMPT_BUSY_TEXT } from "../../lib/session/password-confirm.js";
import { sayInRow } from "../../lib/settings/settings-note.js";
import { SwitchRow } from "../../lib/settings/settings.js";
import { $ } from "../../lib/ui/dom.js";
import { refreshHistory } from "../history/refresh.js";
import { currentWallet, isWalletOpen, onSessionChange } from "../state.js";
import { onViewShown } from "../views.js";
import { askForAuthor } from "./author-dialog.js";
import { describeServer, onServerStateChanged } from "./server-state.js";
import { endSharing, startSharing } from "./sharing.js";
import { getNotesStatus, onNotesStatusChanged, refreshNotesStatus } from "./status.js";
import { onSyncStep } from "./sync.js";

/** The change that the user has asked for, while it is being made. */
let change: { isOn: boolean; step: string } | null = null;
let problem = "";

const getSwitch = () => $<HTMLInputElement>("notesSyncToggle");

export function SharingCard() {
  return (
    <div id="notesSyncRow" class="card">
      <SwitchRow
        id="notesSyncToggle"
        title="Shared Transaction Notes"
        text="Share your transaction notes and your Contact Book with everyone who holds this wallet’s seed, on any computer. They are end-to-end encrypted: the server that passes them on can’t read them."
        noteId="notesSyncHint"
      />
    </div>
  );
}

export function initSharingCard(): void {
  getSwitch().addEventListener("change", () => void flip(getSwitch().checked));
  onNotesStatusChanged(paint);
  onServerStateChanged(paint);
  onSyncStep((step) => {
    if (!change?.isOn) return;
    change.step = step;
    paint();
  });
  onSessionChange(() => {
    change = null;
    problem = "";
    paint();
  });
  onViewShown((view) => {
    if (view !== "settings") return;
    problem = "";
    paint();
    void refreshNotesStatus();
  });
}

function paint(): void {
  const status = getNotesStatus();
  const toggle = getSwitch();
  toggle.checked = change?.isOn ?? status?.enabled ?? false;
  toggle.disabled = change !== null || !isWalletOpen() || !status;
  const text = change ? change.step : problem || describe();
  sayInRow("notesSyncHint", text, { problem: !change && problem !== "" });
}

function describe(): string {
  if (!isWalletOpen()) return "Unlock wallet first to change this.";
  const status = getNotesStatus();
  if (!status?.enabled) return "";
  const shared = status.contactsSync ? "notes and contacts" : "notes";
  return `Sharing ${shared} as “${status.author}”. ${describeServer()}`.trim();
}

async function flip(isOn: boolean): Promise<void> {
  const own = (change = { isOn, step: "" });
  problem = "";
  paint();
  const found = await (isOn ? turnOn(own) : turnOff());
  // The wallet was left; the outcome shows when it is open again.
  if (change !== own) return;
  change = null;
  problem = found;
  paint();
  // The other holders' notes appear and disappear with it.
  refreshHistory().catch(() => {});
}

/** Returns what to tell the user, or "" if all is well or they cancelled. */
async function turnOn(own: { step: string }): Promise<string> {
  const author = await askForAuthor(getNotesStatus()?.author);
  if (!author) return "";
  const answer = await askPassword({
    ...currentWallet,
    force: true,
    title: "Share notes with seed holders",
    hint: "Enter your wallet password to share its notes and your contacts.",
  });
  if (answer !== "yes") return answer === "busy" ? PASSWORD_PROMPT_BUSY_TEXT : "";
  if (change !== own) return "";
  own.step = "Enabling…";
  paint();
  const failure = await startSharing(author);
  return failure && `Couldn't enable shared notes: ${failure}`;
}

async function turnOff(): Promise<string> {
  const failure = await endSharing();
  return failure && `Couldn't disable shared notes: ${failure}`;
}
