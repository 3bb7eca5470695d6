// The request surface of the main process. Each area registers its channels when it loads; one that
// fails to load costs only its own.
import { pages } from "./pages.js";

const areas = {
  application: () => import("./application.js"),
  configuration: () => import("./configuration.js"),
  passwords: () => import("./passwords.js"),
  wallets: () => import("./wallets.js"),
  camera: () => import("./camera.js"),
  dialogs: () => import("./dialogs.js"),
  "zano-process": () => import("./zano-process.js"),
  "zano-calls": () => import("./zano-calls.js"),
  "zano-wallets": () => import("./zano-wallets.js"),
  "zano-rescan": () => import("./zano-rescan.js"),
  "zano-node": () => import("./zano-node.js"),
  "zano-companion": () => import("./zano-companion.js"),
  prices: () => import("./prices.js"),
};

async function loadArea([label, load]: [string, () => Promise<unknown>]): Promise<void> {
  try {
    await load();
  } catch (error) {
    const { report } = await import("../crash-reporter/index.js");
    report("require-failed", error, { label, mod: `./ipc/${label}` });
  }
}

await Promise.all(Object.entries(areas).map(loadArea));

export const { init, noteLoadedPage } = pages;
