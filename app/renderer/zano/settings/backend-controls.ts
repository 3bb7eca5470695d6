// Manual control of the wallet program: choosing it, reading its output, starting and stopping it.
import { saveConfiguration } from "../../lib/page/configuration.js";
import { sayInRow } from "../../lib/settings/settings-note.js";
import { $, appendLog, setText } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { getBackendOutput } from "../backend/backend-log.js";
import { readProgramState } from "../backend/program-state.js";
import {
  locateSimplewallet,
  paintExeOverride,
  refreshLocateButtonVis,
  resolveExePath,
} from "../backend/program.js";
import { startWalletRpc, stopWalletRpc } from "../backend/start-stop.js";
import { mayCloseWallet } from "../session/close-question.js";
import { getSessionPassword } from "../state.js";
import { setStatus } from "../views.js";

/**
 * Connects the buttons for the wallet program to their actions, and writes results and failures to
 * the log area. Starting and stopping run through a shared wrapper that holds the button meanwhile
 * and then shows the program's state as freshly read. Choosing or clearing a program ends with
 * resolving its path anew, so the view shows what is really in use and not merely what was picked.
 */
const tell = (line: string) => appendLog($("logArea"), line);

/** Shows which wallet program is used, and returns the shown text. */
export async function showProgram(): Promise<string> {
  // A failure becomes null here, so the row still gets its "(not found)" text and the button below
  // is still refreshed.
  const program = await resolveExePath().catch((error: Error) => {
    sayInRow("cfgExeMessage", error.message, { problem: true });
    return null;
  });
  const path = program?.resolved ?? "";
  const text = path || "(not found)";
  const line = $("settingsInfoExePath");
  line.textContent = text;
  line.title = path;
  await refreshLocateButtonVis();
  return text;
}

export function initBackendControls(): void {
  const actions = {
    btnStartWallet: () => control("btnStartWallet", "Starting...", start),
    btnStopWallet: () => control("btnStopWallet", "Stopping...", stop),
    btnBrowseExe: browse,
    btnLocateSimplewallet: chooseProgram,
    btnClearExe: clearProgram,
    btnDevLogs: showDeveloperLogs,
    // This is async because the click handler calls catch on whatever an action returns.
    btnDevLogsClear: async () => setText($("devLogArea"), ""),
  };
  for (const [id, action] of Object.entries(actions)) {
    $(id).addEventListener("click", () => {
      action().catch((error: unknown) => tell((error as Error).message));
    });
  }
}

async function control(id: string, pendingLabel: string, action: () => Promise<void>) {
  // Errors are logged inside the attempt, so a failed start or stop still reaches the status
  // update below.
  const attempt = () => action().catch((error: unknown) => tell((error as Error).message));
  await runSingleFlight(id, attempt, { buttonId: id, pendingLabel });
  // The buttons are back in their earlier state, which may be wrong by now.
  setStatus((await readProgramState()).status);
}

async function start(): Promise<void> {
  if (!getSessionPassword()) {
    return tell("Unlock first to start automatically (or enter password and use Unlock screen).");
  }
  const answer = await startWalletRpc();
  if (answer?.ok) tell("Started.");
}

async function stop(): Promise<void> {
  if (!mayCloseWallet()) return;
  await stopWalletRpc();
  tell("Stop requested.");
}

async function chooseProgram(): Promise<void> {
  const path = await locateSimplewallet();
  if (path) {
    paintExeOverride(path);
    tell(`Saved simplewallet path:\n${path}`);
  }
  // This also runs when nothing was picked, so the log names the program in use either way.
  tell(`Resolved simplewallet:\n${await showProgram()}`);
}

/** The log isn't in view here, so failures show at the field. */
async function browse(): Promise<void> {
  sayInRow("cfgExeMessage", "");
  try {
    await chooseProgram();
  } catch (error) {
    sayInRow("cfgExeMessage", (error as Error).message, { problem: true });
    // Thrown again so that the click handler writes it to the log as well.
    throw error;
  }
}

async function clearProgram(): Promise<void> {
  // Saving comes first: if it fails, the field keeps showing the earlier path.
  await saveConfiguration({ simplewalletExePath: "" });
  paintExeOverride("");
  await showProgram();
}

async function showDeveloperLogs(): Promise<void> {
  const panel = $("devLogArea");
  panel.textContent = getBackendOutput() || "(no backend output yet)\n";
  $<HTMLDialogElement>("devLogsDialog").showModal();
  // Scrolling to the newest output has to follow showModal, because a closed dialog has no layout
  // and its scrollHeight would be 0.
  panel.scrollTop = panel.scrollHeight;
}
