// What the settings file may contain in each field. Anyone can edit the file and a disk can damage it, but
// readers of the configuration rely on its types.
import { CHAINS } from "../../contract/networks.js";
import type {
  BitcoinSettings,
  Configuration,
  ConfigurationChange,
  EthereumSettings,
  KnownWalletAddress,
  MoneroSettings,
  NotesSyncEntry,
  PendingFullScan,
  ServerAddress,
} from "../../contract/records/configuration.js";
import { walletIdentity } from "../wallets/wallet-path.js";

/** Returns the usable part of a value, or undefined. */
type Reader = (value: unknown) => unknown;
type Fields<T> = { [K in keyof T]-?: Reader };

const text = ofType("string");
const flag = ofType("boolean");
const number = ofType("number");

const server = record<ServerAddress>({ host: text, port: number }, ["host", "port"]);

const monero = record<MoneroSettings>({
  daemonAddress: text,
  autoSelectNode: flag,
  lastWalletPath: text,
  walletRpcBindIp: text,
  walletRpcExePath: text,
});

const bitcoin = record<BitcoinSettings>({
  network: oneOf("mainnet", "testnet", "testnet4", "signet"),
  electrumServers: listOf(server),
  autoSelectNode: flag,
  lastWalletPath: text,
  lastServers: mapOf(server),
});

const ethereum = record<EthereumSettings>({
  network: oneOf("mainnet", "sepolia"),
  rpcEndpoints: listOf(text),
  premiumEndpoints: record<EthereumSettings["premiumEndpoints"]>(
    { mainnet: listOf(text), sepolia: listOf(text) },
    ["mainnet", "sepolia"],
  ),
  autoSelectNode: flag,
  lastWalletPath: text,
  customTokens: listOf(
    record<EthereumSettings["customTokens"][number]>(
      { network: text, address: text, symbol: text, name: text, decimals: number },
      ["network", "address", "symbol", "name", "decimals"],
    ),
  ),
  hiddenTokens: listOf(
    record<EthereumSettings["hiddenTokens"][number]>({ network: text, address: text }, [
      "network",
      "address",
    ]),
  ),
  tokenSpamFilter: flag,
});

const fullScan = record<PendingFullScan>(
  { chain: oneOf(...CHAINS), walletFile: text, startedAt: number, startHeight: number },
  ["walletFile"],
);

const configuration = record<Configuration>({
  selectedChain: oneOf(...CHAINS),
  forceNetworkSelect: flag,
  _networkSelectionSeen: flag,
  walletRpcBindIp: text,
  walletRpcBindPort: number,
  daemonAddress: text,
  autoSelectNode: flag,
  hardLock: flag,
  autoLockMinutes: number,
  spendConfirm: flag,
  crossChainUnlock: oneOf("never", "session"),
  lastGroupFile: text,
  rememberWalletAddresses: flag,
  knownWalletAddresses: listOf(
    record<KnownWalletAddress>(
      { chain: oneOf(...CHAINS), name: text, address: text, walletFile: text, updatedAt: number },
      ["chain", "address", "walletFile"],
    ),
  ),
  qusdBridgeDisabled: flag,
  walletconnectProjectId: text,
  walletconnectRelayUrl: text,
  ethRpcUrl: text,
  qusdBridgeGasUnits: number,
  lastWalletPath: text,
  simplewalletExePath: text,
  pendingFullScan: readFullScans,
  monero,
  bitcoin,
  ethereum,
  theme: oneOf("system", "light", "dark"),
  enabledPlugins: listOf(text),
  crashUploadUrl: orNull(text),
  zavarEnabled: flag,
  zavarAffiliateId: text,
  zavarDirectDepositEnabled: flag,
  zavarDirectDeposit: record<Configuration["zavarDirectDeposit"]>({
    accounts: mapOf(
      record<Configuration["zavarDirectDeposit"]["accounts"][string]>(
        {
          userId: text,
          addresses: mapOf(text),
          fee: (value) => value,
          minSwapUsd: (value) => value,
          createdAt: number,
        },
        ["userId", "addresses"],
      ),
    ),
  }),
  zavarPartnerProxyBase: text,
  notesSync: mapOf(
    record<NotesSyncEntry>({
      enabled: flag,
      author: text,
      deviceId: text,
      contactsSync: flag,
      updatedAt: number,
    }),
  ),
  companionEnabled: flag,
  companionSecret: text,
  companionPort: number,
  retiredZanoNodesMigrated: flag,
  whatsNewSeenVersion: text,
  updateReadyDismissedVersion: text,
  updateReadyDismissedAt: number,
});

/** Returns the settings without any value of another type than its readers expect. */
export function readSettings(saved: unknown): ConfigurationChange {
  return configuration(saved) ?? {};
}

/** Earlier versions kept the scan of one wallet only, and at first there was only Zano. */
function readFullScans(value: unknown): unknown {
  const single = fullScan(value) as PendingFullScan | undefined;
  if (!single) return mapOf(fullScan)(value);
  const scan = { ...single, chain: single.chain ?? "zano" };
  return { [walletIdentity(scan)]: scan };
}

function ofType(type: "string" | "boolean" | "number"): Reader {
  return (value) => (typeof value === type ? value : undefined);
}

function oneOf(...choices: string[]): Reader {
  return (value) => (choices.includes(value as string) ? value : undefined);
}

function orNull(read: Reader): Reader {
  return (value) => (value === null ? null : read(value));
}

function listOf(read: Reader): Reader {
  return (value) =>
    Array.isArray(value) ? value.map(read).filter((item) => item !== undefined) : undefined;
}

function mapOf(read: Reader): Reader {
  return (value) => (isRecord(value) ? readEach(value, () => read) : undefined);
}

/** Unknown fields are kept: a later version may have written them. */
function record<T>(fields: Fields<T>, required: (keyof T & string)[] = []): Reader {
  const readers = new Map<string, Reader>(Object.entries(fields));
  return (value) => {
    if (!isRecord(value)) return undefined;
    const result = readEach(value, (key) => readers.get(key));
    return required.every((key) => Object.hasOwn(result, key)) ? result : undefined;
  };
}

function readEach(
  values: Record<string, unknown>,
  readerOf: (key: string) => Reader | undefined,
): Record<string, unknown> {
  const entries = Object.entries(values).map(([key, value]) => {
    const read = readerOf(key);
    return [key, read ? read(value) : value] as const;
  });
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
