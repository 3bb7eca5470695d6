// Wallet files from anywhere on the disk.
import { confirmScanLoss, WALLET_CHANGE } from "../../lib/sync/scan-loss.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { openWalletFile } from "../session/open-wallet.js";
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
  try {
    const walletFile = await chooseWalletFile();
    if (!walletFile) return tell("Cancelled.");
    if (!(await confirmScanLoss(WALLET_CHANGE))) return;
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
  const { filePaths } = await zano.openFileDialog({
    defaultPath: paths?.walletsDir,
    filters: [{ name: "Zano wallet", extensions: ["zan"] }],
    properties: ["openFile"],
  });
  return filePaths[0];
}
