// Wallet files from anywhere on the disk.
import { WALLET_CHANGE } from "../../lib/sync/scan-loss.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { mayCloseWallet } from "../session/close-question.js";
import { openWalletFile } from "../session/open-wallet.js";
import { currentSession, isUnlocked, state } from "../state.js";
import { setUiBusy } from "../views.js";

const tell = (line: string) => appendLog($("logArea"), line);

export function initWalletFiles(): void {
  // A row of Settings keeps its heading and its explanation.
  const pendingLabels = { btnLoadWallet: "Opening...", btnSettingsOpenWallet: undefined };
  for (const [buttonId, pendingLabel] of Object.entries(pendingLabels)) {
    $(buttonId).addEventListener("click", () => {
      void runSingleFlight("load-wallet", openChosenWallet, { buttonId, pendingLabel });
    });
  }
  for (const id of ["btnSettingsRevealFolder", "btnWelcomeRevealFolder"]) {
    $(id).addEventListener("click", () => void zano.revealWalletsFolder().catch(() => {}));
  }
}

async function openChosenWallet(): Promise<void> {
  $("logArea").replaceChildren();
  setUiBusy(true, "Opening wallet…");
  const isCurrent = currentSession();
  // The auto-lock may have come meanwhile; a wallet that was unlocked since then stays open.
  const isTaken = () => !isCurrent() && isUnlocked();
  try {
    const walletFile = await chooseWalletFile();
    if (!walletFile || isTaken()) return tell("Cancelled.");
    if (!(await mayCloseWallet(WALLET_CHANGE)) || isTaken()) return;
    tell(`Selected wallet file:\n${walletFile}`);
    await openWalletFile(walletFile);
  } catch (error) {
    tell((error as Error).message);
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
      filters: [{ name: "Zano wallet", extensions: ["zan"] }],
      properties: ["openFile"],
    });
    return filePaths[0];
  } finally {
    state.isChoosingFile = false;
  }
}
