import type { Chain } from "../networks.js";

export type ThemePreference = "system" | "light" | "dark";

export interface MoneroSettings {
  daemonAddress: string;
  autoSelectNode: boolean;
  lastWalletPath: string;
  walletRpcBindIp: string;
  walletRpcExePath: string;
}

export interface ServerAddress {
  host: string;
  port: number;
}

export interface BitcoinSettings {
  network: "mainnet" | "testnet" | "testnet4" | "signet";
  /** Empty for the curated servers. */
  electrumServers: ServerAddress[];
  autoSelectNode: boolean;
  lastWalletPath: string;
  /** The last working server of each network. */
  lastServers: Record<string, ServerAddress>;
}

export interface EthereumSettings {
  network: "mainnet" | "sepolia";
  /** Empty for the premium or the curated lists. */
  rpcEndpoints: string[];
  premiumEndpoints: { mainnet: string[]; sepolia: string[] };
  autoSelectNode: boolean;
  lastWalletPath: string;
  customTokens: {
    network: string;
    address: string;
    symbol: string;
    name: string;
    decimals: number;
  }[];
  hiddenTokens: { network: string; address: string }[];
  /** Hides transfers of untracked token contracts. */
  tokenSpamFilter: boolean;
}

/** A restore or rescan that hasn't been seen to finish; it is kept across restarts. */
export interface PendingFullScan {
  chain: Chain;
  walletFile: string;
  /** 0 if only a rescan by the user can end it. */
  startedAt: number;
  /** The user's last rescan was cut off, which changed nothing in the wallet. */
  isUnchanged?: boolean;
  /** Only for a restore from a seed. */
  startHeight?: number;
  /** The version of the old Monero program that couldn't read what the wallet had saved. A newer one may have saved it. */
  refusedByVersion?: number;
}

/** A wallet that was restored from its words, and hasn't been seen to have received anything. */
export interface RestoredWallet {
  chain: Chain;
  walletFile: string;
  /** The block from which the chain was read; missing or 0 for the first one. */
  startHeight?: number;
}

export interface KnownWalletAddress {
  chain: Chain;
  name: string;
  address: string;
  walletFile: string;
  updatedAt: number;
  /** A deleted Zano wallet whose file name another one has now. Its aliases still lead to it. */
  isReplaced?: boolean;
}

export interface FoundWallet {
  name: string;
  isDeleted: boolean;
}

export interface DirectDepositAccount {
  userId: string;
  addresses: Record<string, string>;
  fee: unknown;
  minSwapUsd: unknown;
  createdAt: number;
}

export interface NotesSyncEntry {
  enabled: boolean;
  author: string;
  /** What the device's id is made from: a copy of this file on another computer makes another id. */
  deviceId: string;
  /** Missing until the user has decided whether to share the contact book too. */
  contactsSync?: boolean;
  updatedAt: number;
}

/** Where the application keeps the user's data. Stored paths begin with it. */
export interface DataFolderRecord {
  /** The folder at the latest start. */
  current: string;
  /** The folders before that, latest first. A group that wasn't unlocked since still has paths from there. */
  former: string[];
  /** Some file with paths couldn't be rewritten yet. */
  hasRest?: boolean;
}

/** The whole configuration: the defaults, overridden by `config.json`. */
export interface Configuration {
  selectedChain: Chain;
  forceNetworkSelect: boolean;
  _networkSelectionSeen: boolean;
  walletRpcBindIp: string;
  walletRpcBindPort: number;
  daemonAddress: string;
  autoSelectNode: boolean;
  /** "Lock wallet" stops the Zano wallet program instead of only hiding the wallet. */
  hardLock: boolean;
  /** 0 is off. */
  autoLockMinutes: number;
  spendConfirm: boolean;
  crossChainUnlock: "never" | "session";
  lastGroupFile: string;
  rememberWalletAddresses: boolean;
  knownWalletAddresses: KnownWalletAddress[];
  qusdBridgeDisabled: boolean;
  walletconnectProjectId: string;
  walletconnectRelayUrl: string;
  ethRpcUrl: string;
  /** Gas units of a full bridge deposit; 0 is unknown. */
  qusdBridgeGasUnits: number;
  lastWalletPath: string;
  simplewalletExePath: string;
  /** Keyed by the wallets' identities. Setting an entry to null removes it. */
  pendingFullScan: Record<string, PendingFullScan | null>;
  /** Keyed in the same way. */
  restoredWallets: Record<string, RestoredWallet | null>;
  monero: MoneroSettings;
  bitcoin: BitcoinSettings;
  ethereum: EthereumSettings;
  theme: ThemePreference;
  enabledPlugins: string[];
  crashUploadUrl: string | null;
  zavarEnabled: boolean;
  zavarAffiliateId: string;
  zavarDirectDepositEnabled: boolean;
  zavarDirectDeposit: { accounts: Record<string, DirectDepositAccount> };
  zavarPartnerProxyBase: string;
  notesSync: Record<string, NotesSyncEntry>;
  companionEnabled: boolean;
  companionSecret: string;
  companionPort: number;

  /** Proves which shared notes were sent from here. Missing until a wallet shares its notes. */
  notesSecret?: string;
  dataFolder?: DataFolderRecord;
  /** Set once the wallets in the folders of the application's former names were copied. */
  formerWalletsCopied?: boolean;
  whatsNewSeenVersion?: string;
  updateReadyDismissedVersion?: string;
  /** In epoch milliseconds. */
  updateReadyDismissedAt?: number;
  /** When the release feed was last read, in epoch milliseconds. */
  updateFeedReadAt?: number;
}

/**
 * What a page sees. The Companion secret works as a key to the open Zano wallet, the notes secret would let others
 * change the user's notes, and the addresses of Ethereum endpoints can carry access tokens.
 */
export type WindowConfiguration = Omit<
  Configuration,
  "companionSecret" | "notesSecret" | "ethereum"
> & {
  ethereum: Omit<EthereumSettings, "rpcEndpoints" | "premiumEndpoints">;
};

/** Contains only what changes; sections are merged one level deep, lists are replaced as a whole. */
export type ConfigurationChange = {
  [K in keyof Configuration]?: K extends Chain ? Partial<Configuration[K]> : Configuration[K];
};
