// The Zano Companion setting, and the proxy that follows it.
import { getConfig } from "../../config/config.js";
import { getActiveJwtSecret, getWalletRpcHeaders } from "../program/index.js";
import { startCompanionProxy, stopCompanionProxy } from "./proxy.js";

/** What the extension signs its requests with; empty while Zano Companion is off. */
function activeCompanionSecret(): string {
  const { companionEnabled, companionSecret } = getConfig();
  return (companionEnabled && companionSecret) || "";
}

/** Starts or stops the proxy to match the setting. Never throws: the wallet works without it. */
export async function syncCompanionProxy(wallet: {
  rpcBindIp: string;
  rpcBindPort: number;
}): Promise<void> {
  if (!activeCompanionSecret()) return stopCompanionProxy();
  try {
    await startCompanionProxy({
      getSecret: activeCompanionSecret,
      walletIp: wallet.rpcBindIp,
      walletPort: wallet.rpcBindPort,
      preferredPort: getConfig().companionPort,
      getWalletRpcHeaders,
      getWalletSecret: getActiveJwtSecret,
    });
  } catch (error) {
    console.warn("[companion-proxy] failed to start:", (error as Error).message);
  }
}
