import { isDeepStrictEqual } from "node:util";
import {
  DEFAULT_MONERO_NODE,
  DEFAULT_ZANO_NODE,
  ETHEREUM_RPC_URL,
  LEGACY_AFFILIATE_ID,
  OPERATOR_PROXY_BASE,
  RETIRED_VALUES,
  WALLETCONNECT_PROJECT_ID,
  WALLETCONNECT_RELAY_URL,
} from "../../contract/build-settings.js";
import { isChain } from "../../contract/networks.js";
import type { Configuration, ConfigurationChange } from "../../contract/records/configuration.js";

export const DEFAULTS: Readonly<Configuration> = deepFreeze<Configuration>({
  selectedChain: "zano",
  forceNetworkSelect: false,
  _networkSelectionSeen: false,
  walletRpcBindIp: "127.0.0.1",
  walletRpcBindPort: 12233,
  daemonAddress: DEFAULT_ZANO_NODE,
  autoSelectNode: true,
  hardLock: false,
  autoLockMinutes: 0,
  spendConfirm: true,
  crossChainUnlock: "never",
  lastGroupFile: "",
  rememberWalletAddresses: true,
  knownWalletAddresses: [],
  qusdBridgeDisabled: false,
  walletconnectProjectId: WALLETCONNECT_PROJECT_ID,
  walletconnectRelayUrl: WALLETCONNECT_RELAY_URL,
  ethRpcUrl: ETHEREUM_RPC_URL,
  qusdBridgeGasUnits: 0,
  lastWalletPath: "",
  simplewalletExePath: "",
  pendingFullScan: {},
  restoredWallets: {},
  monero: {
    daemonAddress: DEFAULT_MONERO_NODE,
    autoSelectNode: true,
    lastWalletPath: "",
    walletRpcBindIp: "127.0.0.1",
    walletRpcExePath: "",
  },
  bitcoin: {
    network: "mainnet",
    electrumServers: [],
    autoSelectNode: true,
    lastWalletPath: "",
    lastServers: {},
  },
  ethereum: {
    network: "mainnet",
    rpcEndpoints: [],
    premiumEndpoints: { mainnet: [], sepolia: [] },
    autoSelectNode: true,
    lastWalletPath: "",
    customTokens: [],
    hiddenTokens: [],
    tokenSpamFilter: true,
  },
  theme: "system",
  enabledPlugins: [],
  crashUploadUrl: null,
  zavarEnabled: true,
  zavarAffiliateId: LEGACY_AFFILIATE_ID,
  zavarDirectDepositEnabled: false,
  zavarDirectDeposit: { accounts: {} },
  zavarPartnerProxyBase: OPERATOR_PROXY_BASE,
  notesSync: {},
  companionEnabled: false,
  companionSecret: "",
  companionPort: 12234,
});

export function withoutDefaults(settings: ConfigurationChange): ConfigurationChange {
  return omit(settings, DEFAULTS, isDeepStrictEqual);
}

/** Removes addresses and ids that no longer work. */
export function withoutRetired(settings: ConfigurationChange): ConfigurationChange {
  return omit(
    settings,
    DEFAULTS,
    (value) => typeof value === "string" && RETIRED_VALUES.includes(value.trim()),
  );
}

/** The networks' sections are compared setting by setting. */
function omit(
  settings: object,
  defaults: object,
  isOmitted: (value: unknown, standard: unknown) => boolean,
): object {
  const standards = new Map<string, unknown>(Object.entries(defaults));
  const kept = Object.entries(settings).flatMap(([key, value]: [string, object]) => {
    const standard = standards.get(key);
    if (isOmitted(value, standard)) return [];
    const isSection = isChain(key) && standard;
    return [[key, isSection ? omit(value, standard, isOmitted) : value]];
  });
  return Object.fromEntries(kept) as object;
}

/** The configuration is shared by all its readers; none may change it for the others. */
export function deepFreeze<T>(value: T): Readonly<T> {
  if (typeof value === "object" && value !== null) Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}
