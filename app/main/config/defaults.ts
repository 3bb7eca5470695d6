import {
  DEFAULT_MONERO_NODE,
  DEFAULT_ZANO_NODE,
  ETHEREUM_RPC_URL,
  LEGACY_AFFILIATE_ID,
  OPERATOR_PROXY_BASE,
  WALLETCONNECT_PROJECT_ID,
  WALLETCONNECT_RELAY_URL,
} from "../../contract/build-settings.js";
import type { Configuration } from "../../contract/records/configuration.js";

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

/** The configuration is shared by all its readers; none may change it for the others. */
export function deepFreeze<T>(value: T): Readonly<T> {
  if (typeof value === "object" && value !== null) Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}
