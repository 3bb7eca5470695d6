import type { JsonRpcReply } from "../../contract/records/wallet-program.js";
import { desktop } from "../../shell/index.js";
import type { PluginManifest } from "./manifest.js";
import type { WalletStateListener } from "./wallet-state-bus.js";

const WALLET_CALL_TIMEOUT_MS = 15_000;

/** The part of the Zano wallet backend that plug-ins use. */
export interface ZanoBackend {
  isManagedProcessRunning(): boolean;
  walletRpcCall(call: {
    method: string;
    params?: unknown;
    timeoutMs: number;
  }): Promise<JsonRpcReply>;
}

export type PluginHandler = (...args: unknown[]) => unknown;

export interface PluginContextSources {
  manifest: PluginManifest;
  /** The plug-in's own folder. */
  pluginRoot: string;
  zano: ZanoBackend;
  handle: (channel: string, handler: PluginHandler) => void;
  onWalletState: (event: string, listener: WalletStateListener) => () => void;
}

export type PluginContext = ReturnType<typeof createPluginContext>;

/** Everything that a plug-in is given. Frozen, so that a plug-in can't change it. */
export function createPluginContext(sources: PluginContextSources) {
  const { manifest, pluginRoot, zano, handle, onWalletState } = sources;
  const { appVersion, isPackaged } = desktop;
  return Object.freeze({
    pluginName: manifest.name,
    pluginVersion: manifest.version,
    walletVersion: appVersion,
    logger: Object.freeze(createLogger(manifest.name)),
    ipc: Object.freeze({ handle }),
    paths: Object.freeze({ userData: desktop.getFolder("userData"), pluginRoot }),
    wallet: Object.freeze({
      isReady: () => zano.isManagedProcessRunning(),
      async rpc(method: string, params?: unknown, options: { timeoutMs?: number } = {}) {
        const { timeoutMs = WALLET_CALL_TIMEOUT_MS } = options;
        const reply = await zano.walletRpcCall({ method, params, timeoutMs });
        return "result" in reply ? reply.result : reply;
      },
    }),
    app: Object.freeze({ version: appVersion, isPackaged }),
    walletStateBus: Object.freeze({ on: onWalletState }),
  });
}

function createLogger(name: string) {
  const prefix = `[plugin:${name}]`;
  return {
    info: (...parts: unknown[]) => console.info(prefix, ...parts),
    warn: (...parts: unknown[]) => console.warn(prefix, ...parts),
    error: (...parts: unknown[]) => console.error(prefix, ...parts),
    debug: (...parts: unknown[]) => {
      if (process.env.DEBUG) console.debug(prefix, ...parts);
    },
  };
}
