import { mkdirSync } from "node:fs";
import path from "node:path";
import { toChain } from "../../contract/networks.js";
import type { FileDialogOptions } from "../../contract/records/application.js";
import { desktop } from "../../shell/index.js";
import { getWalletsDir } from "../config/folders.js";
import { handle } from "../handle.js";
import { pages } from "../window/pages.js";

handle("dialog:openFile", (options) =>
  desktop.showOpenDialog(
    pages.getWindow(),
    options ? pickOptions(options) : { properties: ["openFile"] },
  ),
);

handle("dialog:revealWalletsDir", async ({ chain }) => {
  const folder = getWalletsDir(toChain(chain));
  mkdirSync(folder, { recursive: true });
  await desktop.openFolder(folder);
  return folder;
});

handle("dialog:saveWallet", async () => {
  const walletsDir = getWalletsDir("zano");
  mkdirSync(walletsDir, { recursive: true });
  const { canceled, filePath } = await desktop.showSaveDialog(pages.getWindow(), {
    title: "Save new wallet as",
    defaultPath: path.join(walletsDir, "wallet_new.zan"),
    filters: [{ name: "Zano wallet", extensions: ["zan"] }],
  });
  return canceled ? null : (filePath ?? null);
});

/** A page's options reach the system's dialog program, so only the fields of the type are passed on. */
function pickOptions(options: FileDialogOptions): FileDialogOptions {
  const { title, defaultPath, filters, properties } = options;
  return {
    title,
    defaultPath,
    filters: filters?.map(({ name, extensions }) => ({ name, extensions })),
    properties,
  };
}
