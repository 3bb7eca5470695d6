import type { Configuration, ConfigurationChange } from "../../contract/records/configuration.js";
import { normalizeWalletPath, walletIdentity } from "../wallets/wallet-path.js";

/** Points the settings to the copies of Zano wallets. `copies` maps each old path, normalized, to the new one. */
export function followCopiedWallets(
  config: Readonly<Configuration>,
  copies: ReadonlyMap<string, string>,
): ConfigurationChange {
  const follow = (walletFile: string) => copies.get(normalizeWalletPath(walletFile)) ?? walletFile;
  const change = {
    lastWalletPath: follow(config.lastWalletPath),
    knownWalletAddresses: config.knownWalletAddresses.map((known) => ({
      ...known,
      walletFile: follow(known.walletFile),
    })),
    pendingFullScan: {} as Configuration["pendingFullScan"],
    notesSync: {} as Configuration["notesSync"],
  };
  for (const [original, walletFile] of copies) {
    const identity = walletIdentity({ chain: "zano", walletFile: original });
    const scan = config.pendingFullScan[identity];
    if (scan) {
      change.pendingFullScan[identity] = null;
      change.pendingFullScan[walletIdentity({ chain: "zano", walletFile })] = {
        ...scan,
        walletFile,
      };
    }
    const sharing = config.notesSync[original];
    if (sharing) {
      change.notesSync[original] = { ...sharing, enabled: false };
      change.notesSync[normalizeWalletPath(walletFile)] = sharing;
    }
  }
  return change;
}
