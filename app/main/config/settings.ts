// Every setting with its default, its reader for the settings file, and who may change it. The comments in the table say
// why pages can't change a setting freely.
import {
  DEFAULT_MONERO_NODE,
  DEFAULT_ZANO_NODE,
  ETHEREUM_RPC_URL,
  LEGACY_AFFILIATE_ID,
  OPERATOR_PROXY_BASE,
  WALLETCONNECT_PROJECT_ID,
  WALLETCONNECT_RELAY_URL,
} from "../../contract/build-settings.js";
import type { Chain } from "../../contract/networks.js";
import type {
  Configuration,
  ConfigurationChange,
  WindowConfiguration,
} from "../../contract/records/configuration.js";
import * as read from "./setting-readers.js";

type Access =
  | "page"
  /** Only this network's page can change it. */
  | Chain
  /** Pages need a fresh password confirmation for any value but the default. */
  | "confirmed"
  /** Pages can only go back to the default. */
  | "reset"
  /** Only the main process changes it. */
  | "main";

export type Setting<Value = unknown, Rule = Access | "hidden"> = [
  /** Undefined for a setting that is missing until the application first saves it. */
  standard: Value,
  reader: read.Reader,
  access: Rule,
];

export interface Settings {
  readonly [name: string]: Setting | Settings;
}

/** Pages can't read what `WindowConfiguration` leaves out. */
type SettingsOf<All, Shown> = {
  readonly [Key in keyof All]-?: Key extends keyof Shown
    ? Key extends Chain
      ? SettingsOf<All[Key], Shown[Key]>
      : Setting<All[Key], Access>
    : Setting<All[Key], "hidden">;
};

export const SETTINGS: SettingsOf<Configuration, WindowConfiguration> = {
  selectedChain: ["zano", read.chain, "page"],
  forceNetworkSelect: [false, read.flag, "page"],
  _networkSelectionSeen: [false, read.flag, "page"],
  walletRpcBindIp: ["127.0.0.1", read.text, "page"],
  walletRpcBindPort: [12233, read.rpcPort, "page"],
  // This node says whose address an alias stands for.
  daemonAddress: [DEFAULT_ZANO_NODE, read.text, "zano"],
  autoSelectNode: [true, read.flag, "page"],
  hardLock: [false, read.flag, "page"],
  autoLockMinutes: [0, read.number, "page"],
  spendConfirm: [true, read.flag, "confirmed"],
  // "session" keeps every wallet password that is typed, and gives it out without a prompt.
  crossChainUnlock: ["never", read.oneOf("never", "session"), "confirmed"],
  lastGroupFile: ["", read.file, "page"],
  rememberWalletAddresses: [true, read.flag, "page"],
  // Swaps pay out to these addresses.
  knownWalletAddresses: [[], read.knownWalletAddresses, "reset"],
  qusdBridgeDisabled: [false, read.flag, "page"],
  // Deposits are checked at this RPC address and signed over this relay.
  walletconnectProjectId: [WALLETCONNECT_PROJECT_ID, read.text, "main"],
  walletconnectRelayUrl: [WALLETCONNECT_RELAY_URL, read.text, "main"],
  ethRpcUrl: [ETHEREUM_RPC_URL, read.text, "main"],
  qusdBridgeGasUnits: [0, read.number, "page"],
  lastWalletPath: ["", read.file, "page"],
  // The application runs the program at this path.
  simplewalletExePath: ["", read.file, "reset"],
  pendingFullScan: [{}, read.fullScans, "page"],
  restoredWallets: [{}, read.restoredWallets, "page"],
  monero: {
    daemonAddress: [DEFAULT_MONERO_NODE, read.text, "page"],
    autoSelectNode: [true, read.flag, "page"],
    lastWalletPath: ["", read.file, "page"],
    walletRpcBindIp: ["127.0.0.1", read.text, "page"],
    walletRpcExePath: ["", read.file, "reset"],
  },
  bitcoin: {
    network: ["mainnet", read.oneOf("mainnet", "testnet", "testnet4", "signet"), "page"],
    electrumServers: [[], read.listOf(read.server), "page"],
    autoSelectNode: [true, read.flag, "page"],
    lastWalletPath: ["", read.file, "page"],
    lastServers: [{}, read.mapOf(read.server), "page"],
  },
  ethereum: {
    network: ["mainnet", read.oneOf("mainnet", "sepolia"), "main"],
    rpcEndpoints: [[], read.listOf(read.text), "hidden"],
    premiumEndpoints: [{ mainnet: [], sepolia: [] }, read.premiumEndpoints, "hidden"],
    autoSelectNode: [true, read.flag, "main"],
    lastWalletPath: ["", read.file, "main"],
    // Their own requests ask a token's contract for its decimals.
    customTokens: [[], read.customTokens, "main"],
    hiddenTokens: [[], read.hiddenTokens, "main"],
    tokenSpamFilter: [true, read.flag, "page"],
  },
  theme: ["system", read.oneOf("system", "light", "dark"), "page"],
  // Plug-ins can read passwords and seed phrases.
  enabledPlugins: [[], read.listOf(read.text), "reset"],
  crashUploadUrl: [null, read.orNull(read.text), "main"],
  zavarEnabled: [true, read.flag, "page"],
  zavarAffiliateId: [LEGACY_AFFILIATE_ID, read.text, "page"],
  zavarDirectDepositEnabled: [false, read.flag, "page"],
  // The user's coins are sent to these addresses.
  zavarDirectDeposit: [{ accounts: {} }, read.directDeposit, "main"],
  zavarPartnerProxyBase: [OPERATOR_PROXY_BASE, read.text, "main"],
  // Tells the other holders of a wallet who wrote a note.
  notesSync: [{}, read.notesSync, "main"],
  companionEnabled: [false, read.flag, "reset"],
  companionSecret: ["", read.text, "hidden"],
  companionPort: [12234, read.number, "page"],

  notesSecret: [undefined, read.text, "hidden"],
  // Decides where the next start looks for wallets and programs.
  dataFolder: [undefined, read.dataFolder, "main"],
  formerWalletsCopied: [undefined, read.flag, "main"],
  whatsNewSeenVersion: [undefined, read.text, "page"],
  updateReadyDismissedVersion: [undefined, read.text, "page"],
  updateReadyDismissedAt: [undefined, read.number, "page"],
  updateFeedReadAt: [undefined, read.number, "main"],
};

const configuration = readerOf(SETTINGS);

/** Returns the settings without any value of another type than the application expects. */
export function readSettings(
  saved: unknown,
  follow: read.Follow = (file) => file,
): ConfigurationChange {
  return configuration(saved, follow) ?? {};
}

function readerOf(setting: Setting | Settings): read.Reader {
  if (Array.isArray(setting)) return setting[1];
  const readers = Object.entries(setting).map(([name, inner]) => [name, readerOf(inner)] as const);
  return read.record(Object.fromEntries(readers));
}
