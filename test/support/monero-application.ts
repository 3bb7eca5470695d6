// The real application on its Monero page, with a private Monero network.
import path from "node:path";
import type { TestContext } from "node:test";
import manifest from "../../package.json" with { type: "json" };
import { NETWORKS } from "../../app/contract/networks.js";
import type { MoneroNetwork } from "../../peers/monero/index.js";
import { startFocusedApplication } from "./application.js";

interface MoneroApplicationOptions {
  monero: MoneroNetwork;
  /** The wallet whose password it asks for. */
  walletFile?: string;
  config?: object;
  dataFolder?: string;
  env?: Record<string, string>;
}

/** Where the application looks for a wallet. */
export function walletFileIn(dataFolder: string, name: string): string {
  return path.join(dataFolder, "Zuderud Eviduv", NETWORKS.monero.walletsFolder, name);
}

export async function startMoneroApplication(
  t: Pick<TestContext, "after">,
  { monero, walletFile = "", config = {}, ...options }: MoneroApplicationOptions,
) {
  const application = await startFocusedApplication(t, {
    ...options,
    config: {
      selectedChain: "monero",
      whatsNewSeenVersion: manifest.version,
      _networkSelectionSeen: true,
      monero: { ...monero.settings, lastWalletPath: walletFile },
      ...config,
    },
  });
  return application;
}
