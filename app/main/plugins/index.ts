import { neverSentError } from "../send-outcome.js";
import type { ZanoBackend } from "./context.js";
import { PLUGINS_DIR } from "./folder.js";
import { createPluginLoader } from "./loader.js";

const absentBackend: ZanoBackend = {
  isManagedProcessRunning: () => false,
  walletRpcCall: async () => {
    throw neverSentError("No Zano wallet backend is running.");
  },
};

/** By its address, because the backend imports this module to report the wallet program's state. */
async function loadZanoBackend(): Promise<ZanoBackend> {
  const backend = new URL("../simplewallet/index.js", import.meta.url).href;
  return (import(backend) as Promise<ZanoBackend>).catch(() => absentBackend);
}

export const { init, shutdown, broadcastWalletState } = createPluginLoader({
  folder: PLUGINS_DIR,
  loadZanoBackend,
});
