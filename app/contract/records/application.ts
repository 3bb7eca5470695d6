import type { Chain } from "../networks.js";

/** An expected failure, with a sentence for the user. */
export interface Failure {
  ok: false;
  error: string;
}

export interface AppPaths {
  userData: string;
  walletsDir: string;
  walletPath: string;
  moneroWalletsDir: string;
  moneroWalletPath: string;
  moneroRuntimeDir: string;
  moneroRuntimePath: string;
  bitcoinWalletsDir: string;
  ethereumWalletsDir: string;
  /** Has one folder per plug-in. */
  pluginsDir: string;
  /** The chains whose page this build has; `app:openChain` refuses the others. */
  availableChains: Chain[];
}

export interface WalletEntry {
  name: string;
  walletFile: string;
}

/** A network whose wallets couldn't be read is missing, since it isn't known whether it has any. */
export type WalletLists = Partial<Record<Chain, WalletEntry[]>>;

export interface FileDialogOptions {
  title?: string;
  defaultPath?: string;
  filters?: { name: string; extensions: string[] }[];
  properties?: ("openFile" | "openDirectory" | "multiSelections")[];
}

export interface FileDialogResult {
  canceled: boolean;
  filePaths: string[];
}

/** `starting` marks a wallet program that has not shown yet that its password opens the wallet. */
export type PasswordRefusal =
  | { ok: false; reason: "no_session"; starting?: true }
  | { ok: false; reason: "wallet_changed" | "empty" | "wrong_password" }
  | Failure;

export type VaultCacheAnswer =
  { ok: true } | { ok: false; reason: "disabled" | "bad-target" | "out-of-scope" | "bad-password" };

export type VaultTakeResult =
  | {
      ok: true;
      password: string;
      /** False for the most recently typed password. */ exact: boolean;
    }
  | {
      ok: false;
      reason:
        "disabled" | "bad-target" | "out-of-scope" | "fallback-disabled" | "no-entry" | "empty";
    };

export interface UpdateRelease {
  version: string;
  releaseDate: string;
  /** False where this account can't write to the installed copy: the user has to fetch the version. */
  autoInstall: boolean;
}

export interface UpdaterStatus {
  currentVersion: string;
  isDev: boolean;
  lastCheckAt: number | null;
  lastError: string | null;
  updateAvailable: UpdateRelease | null;
  downloadPercent: number | null;
  downloadedVersion: string | null;
  supported: boolean;
}

export type UpdaterEvent =
  | { kind: "checking" }
  | ({ kind: "available" } & UpdateRelease)
  | { kind: "no-update"; currentVersion: string }
  | { kind: "downloading"; version?: string; percent: number }
  | { kind: "downloaded"; version: string }
  | { kind: "error"; error: string };

export interface PluginEntry {
  name: string;
  version: string;
  displayName: string;
  ipcNamespace: string;
  nav: { id: string; label: string }[];
  renderer: string | null;
  rendererUrl: string | null;
}

export interface DiscoveredPlugin {
  name: string;
  version: string;
  displayName: string;
  description: string;
  enabled: boolean;
  /** The plug-in's own folder in the user data exists and is not empty. */
  hasData: boolean;
  loaded: boolean;
  loadError: string | null;
  loadErrorPhase: string | null;
}
