// Opens wallet files from anywhere on disk.
import { initRevealFolder } from "../../lib/settings/reveal-folder.js";
import { sayInRow } from "../../lib/settings/settings-note.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { mayCloseWallet } from "../session/close-question.js";
import { openWalletFile } from "../session/open-wallet.js";
import { currentSession, isUnlocked, state } from "../state.js";
import { setUiBusy } from "../views.js";

/** The buttons that open a wallet file, each with the line that shows why that failed. */
const OPEN_BUTTONS = [
  { buttonId: "btnLoadWallet", noteId: "welcomeNote", pendingLabel: "Opening..." },
  // A row in Settings keeps its heading and explanation, so it has no pending label.
  { buttonId: "btnSettingsOpenWallet", noteId: "openWalletNote" },
];

const tell = (line: string) => appendLog($("logArea"), line);

export function initWalletFiles(): void {
  for (const { noteId, ...button } of OPEN_BUTTONS) {
    $(button.buttonId).addEventListener("click", () => {
      void runSingleFlight("load-wallet", () => openChosenWallet(noteId), button);
    });
  }
  initRevealFolder(zano.revealWalletsFolder);
}

async function openChosenWallet(noteId: string): Promise<void> {
  sayInRow(noteId, "");
  $("logArea").replaceChildren();
  setUiBusy(true, "Opening wallet…");
  const isCurrent = currentSession();
  try {
    const walletFile = await chooseWalletFile();
    // The auto-lock may have struck meanwhile. A wallet that was unlocked after that stays open.
    const isTaken = !isCurrent() && isUnlocked();
    if (!walletFile || isTaken) return tell("Cancelled.");
    if (!mayCloseWallet()) return;
    tell(`Selected wallet file:\n${walletFile}`);
    await openWalletFile(walletFile);
  } catch (error) {
    tell((error as Error).message);
    sayInRow(noteId, (error as Error).message, { problem: true });
  } finally {
    setUiBusy(false);
  }
}

async function chooseWalletFile(): Promise<string | undefined> {
  const paths = await zano.getPaths().catch(() => null);
  state.isChoosingFile = true;
  try {
    const { filePaths } = await zano.openFileDialog({
      defaultPath: paths?.walletsDir,
      filters: [
        { name: "Zano wallet", extensions: ["zan"] },
        // Zano's own command line makes wallets with any name.
        { name: "All files", extensions: ["*"] },
      ],
      properties: ["openFile"],
    });
    return filePaths[0];
  } finally {
    state.isChoosingFile = false;
  }
}
