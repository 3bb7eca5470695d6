// What the settings file may contain in each field. Anyone can edit the file and a disk can damage it, but
// readers of the configuration rely on its types.
import { type Chain, CHAINS } from "../../contract/networks.js";
import type {
  BitcoinSettings,
  Configuration,
  ConfigurationChange,
  DataFolderRecord,
  EthereumSettings,
  KnownWalletAddress,
  MoneroSettings,
  NotesSyncEntry,
  PendingFullScan,
  RestoredWallet,
  ServerAddress,
} from "../../contract/records/configuration.js";
import { normalizeWalletPath, walletIdentity } from "../wallet-path.js";

/** Returns where a file is now, given its stored path. */
export type Follow = (file: string) => string;
/** Returns the usable part of a value, or undefined. */
type Reader = (value: unknown, follow: Follow) => unknown;
type KeyReader = (key: string, follow: Follow) => string;
type Fields<T> = { [K in keyof T]-?: Reader };

const text = ofType("string");
/** Reads the path of a file, and rewrites it if the file has moved. */
const file: Reader = (value, follow) => (typeof value === "string" ? follow(value) : undefined);
const flag = ofType("boolean");
const number = ofType("number");

const server = record<ServerAddress>({ host: text, port: number }, ["host", "port"]);

const monero = record<MoneroSettings>({
  daemonAddress: text,
  autoSelectNode: flag,
  lastWalletPath: file,
  walletRpcBindIp: text,
  walletRpcExePath: file,
});

const bitcoin = record<BitcoinSettings>({
  network: oneOf("mainnet", "testnet", "testnet4", "signet"),
  electrumServers: listOf(server),
  autoSelectNode: flag,
  lastWalletPath: file,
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
  lastWalletPath: file,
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
  {
    chain: oneOf(...CHAINS),
    walletFile: file,
    startedAt: number,
    isUnchanged: flag,
    startHeight: number,
  },
  ["walletFile"],
);

const restoredWallet = record<RestoredWallet>(
  { chain: oneOf(...CHAINS), walletFile: file, startHeight: number },
  ["chain", "walletFile"],
);

const configuration = record<Configuration>({
  selectedChain: oneOf(...CHAINS),
  forceNetworkSelect: flag,
  _networkSelectionSeen: flag,
  walletRpcBindIp: text,
  walletRpcBindPort: (value) => (isRpcPort(value) ? value : undefined),
  daemonAddress: text,
  autoSelectNode: flag,
  hardLock: flag,
  autoLockMinutes: number,
  spendConfirm: flag,
  crossChainUnlock: oneOf("never", "session"),
  lastGroupFile: file,
  rememberWalletAddresses: flag,
  knownWalletAddresses: listOf(
    record<KnownWalletAddress>(
      {
        chain: oneOf(...CHAINS),
        name: text,
        address: text,
        walletFile: file,
        updatedAt: number,
        isReplaced: flag,
      },
      ["chain", "address", "walletFile"],
    ),
  ),
  qusdBridgeDisabled: flag,
  walletconnectProjectId: text,
  walletconnectRelayUrl: text,
  ethRpcUrl: text,
  qusdBridgeGasUnits: number,
  lastWalletPath: file,
  simplewalletExePath: file,
  pendingFullScan: readFullScans,
  restoredWallets: mapOf(restoredWallet, inWalletIdentity),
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
    inWalletPath,
  ),
  notesSecret: text,
  companionEnabled: flag,
  companionSecret: text,
  companionPort: number,
  dataFolder: record<DataFolderRecord>({ current: text, former: listOf(text), hasRest: flag }, [
    "current",
    "former",
  ]),
  formerWalletsCopied: flag,
  keptItemsTakenOver: flag,
  whatsNewSeenVersion: text,
  updateReadyDismissedVersion: text,
  updateReadyDismissedAt: number,
  updateFeedReadAt: number,
});

/** Returns the settings without any value of another type than its readers expect. */
export function readSettings(saved: unknown, follow: Follow = (file) => file): ConfigurationChange {
  return configuration(saved, follow) ?? {};
}

/**
 * A port goes into the wallet program's address as it is, and text such as "1@other.example:80"
 * would name another machine there: only a number will do.
 */
export function isRpcPort(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 65535;
}

/** Earlier versions kept the scan of one wallet only, and at first there was only Zano. */
function readFullScans(value: unknown, follow: Follow): unknown {
  const single = fullScan(value, follow) as PendingFullScan | undefined;
  if (!single) return mapOf(fullScan, inWalletIdentity)(value, follow);
  const scan = { ...single, chain: single.chain ?? "zano" };
  return { [walletIdentity(scan)]: scan };
}

function inWalletPath(key: string, follow: Follow): string {
  const walletFile = follow(key);
  return walletFile === key ? key : normalizeWalletPath(walletFile);
}

function inWalletIdentity(key: string, follow: Follow): string {
  const [, chain, saved = ""] = /^(\w+):(.*)$/s.exec(key) ?? [];
  const walletFile = follow(saved);
  return walletFile === saved ? key : walletIdentity({ chain: chain as Chain, walletFile });
}

function ofType(type: "string" | "boolean" | "number"): Reader {
  return (value) => (typeof value === type ? value : undefined);
}

function oneOf(...choices: string[]): Reader {
  return (value) => (choices.includes(value as string) ? value : undefined);
}

function orNull(read: Reader): Reader {
  return (value, follow) => (value === null ? null : read(value, follow));
}

function listOf(read: Reader): Reader {
  return (value, follow) =>
    Array.isArray(value)
      ? value.map((item) => read(item, follow)).filter((item) => item !== undefined)
      : undefined;
}

function mapOf(read: Reader, readKey: KeyReader = (key) => key): Reader {
  return (value, follow) => {
    if (!isRecord(value)) return undefined;
    const entries = readEach(value, (_, item) => read(item, follow));
    return Object.fromEntries(entries.map(([key, item]) => [readKey(key, follow), item]));
  };
}

/** Unknown fields are kept: a later version may have written them. */
function record<T>(fields: Fields<T>, required: (keyof T & string)[] = []): Reader {
  const readers = new Map<string, Reader>(Object.entries(fields));
  return (value, follow) => {
    if (!isRecord(value)) return undefined;
    const entries = readEach(value, (key, item) => {
      const read = readers.get(key);
      return read ? read(item, follow) : item;
    });
    const result = Object.fromEntries(entries);
    return required.every((key) => Object.hasOwn(result, key)) ? result : undefined;
  };
}

function readEach(
  values: Record<string, unknown>,
  read: (key: string, value: unknown) => unknown,
): [key: string, value: unknown][] {
  return Object.entries(values)
    .map(([key, value]): [string, unknown] => [key, read(key, value)])
    .filter(([, value]) => value !== undefined);
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
