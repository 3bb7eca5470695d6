import { neverSentError } from "../wallet-program/send-outcome.js";
import type { ZanoBackend } from "./context.js";
import { PLUGINS_DIR } from "./folder.js";
import { createPluginLoader } from "./loader.js";

let zano: ZanoBackend = {
  isManagedProcessRunning: () => false,
  walletRpcCall: async () => {
    throw neverSentError("No Zano wallet backend is running.");
  },
};

/** Call it before the first plug-in loads. Without it plug-ins see a wallet that never opens. */
export function useZanoBackend(backend: ZanoBackend): void {
  zano = backend;
}

export const { init, shutdown, broadcastWalletState } = createPluginLoader({
  folder: PLUGINS_DIR,
  getZanoBackend: () => zano,
});
