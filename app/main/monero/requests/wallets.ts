// Changes which Monero wallet is open, and manages the files of all of them.
import { mkdirSync } from "node:fs";
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { getUserDataPaths } from "../../config/folders.js";
import { handle } from "../../handle.js";
import { describeForPage } from "../../request-errors.js";
import { assertMaySpend } from "../../wallets/password-records.js";
import { listWallets } from "../../wallets/wallet-lists.js";
import { pages } from "../../window/pages.js";
import { createMoneroWallet } from "../wallets/create-wallet.js";
import { closeMoneroWallet } from "../wallets/loaded-wallet.js";
import { openMoneroWallet } from "../wallets/open-wallet.js";
import { rescanMoneroWallet } from "../wallets/rescan-wallet.js";
import { restoreMoneroWallet } from "../wallets/restore-wallet.js";

handle("monero:createWallet", createMoneroWallet);
handle("monero:restoreWallet", restoreMoneroWallet);
handle("monero:openWallet", openMoneroWallet);
handle("monero:closeWallet", async () => ({ ok: true, data: await closeMoneroWallet() }));

handle("monero:rescan", async (request) => {
  try {
    assertMaySpend("monero");
    await rescanMoneroWallet(request);
    return { ok: true, stillRunning: true };
  } catch (error) {
    return { ok: false, error: describeForPage(error) };
  }
});

handle("monero:listWallets", () => listWallets("monero"));

handle("monero:saveWalletDialog", async () => {
  const { moneroWalletsDir } = getUserDataPaths();
  mkdirSync(moneroWalletsDir, { recursive: true });
  const { canceled, filePath } = await desktop.showSaveDialog(pages.getWindow(), {
    title: "Save Monero wallet as",
    defaultPath: path.join(moneroWalletsDir, "wallet"),
    filters: [
      { name: "Monero wallet", extensions: ["keys"] },
      { name: "All files", extensions: ["*"] },
    ],
  });
  return canceled || !filePath ? null : filePath.replace(/\.keys$/i, "");
});
