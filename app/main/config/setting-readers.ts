// Readers for the values in the settings file. Anyone can edit the file and a disk can damage it, but the application
// relies on the types of its settings.
import { type Chain, CHAINS } from "../../contract/networks.js";
import type {
  Configuration,
  DataFolderRecord,
  DirectDepositAccount,
  EthereumSettings,
  KnownWalletAddress,
  NotesSyncEntry,
  PendingFullScan,
  RestoredWallet,
  ServerAddress,
} from "../../contract/records/configuration.js";
import { normalizeWalletPath, walletIdentity } from "../wallet-path.js";

/** Returns where a file is now, given its stored path. */
export type Follow = (file: string) => string;
/** Returns the usable part of a value, or undefined. */
export type Reader = (value: unknown, follow: Follow) => unknown;
type KeyReader = (key: string, follow: Follow) => string;
type Fields<T> = { [K in keyof T]-?: Reader };

export const text = ofType("string");
/** Reads the path of a file, and rewrites it if the file has moved. */
export const file: Reader = (value, follow) =>
  typeof value === "string" ? follow(value) : undefined;
export const flag = ofType("boolean");
export const number = ofType("number");
const anything: Reader = (value) => value;
export const rpcPort: Reader = (value) => (isRpcPort(value) ? value : undefined);
export const chain = oneOf(...CHAINS);

export const server = record<ServerAddress>({ host: text, port: number }, ["host", "port"]);

export const premiumEndpoints = record<EthereumSettings["premiumEndpoints"]>(
  { mainnet: listOf(text), sepolia: listOf(text) },
  ["mainnet", "sepolia"],
);

export const customTokens = listOf(
  record<EthereumSettings["customTokens"][number]>(
    { network: text, address: text, symbol: text, name: text, decimals: number },
    ["network", "address", "symbol", "name", "decimals"],
  ),
);

export const hiddenTokens = listOf(
  record<EthereumSettings["hiddenTokens"][number]>({ network: text, address: text }, [
    "network",
    "address",
  ]),
);

export const knownWalletAddresses = listOf(
  record<KnownWalletAddress>(
    { chain, name: text, address: text, walletFile: file, updatedAt: number, isReplaced: flag },
    ["chain", "address", "walletFile"],
  ),
);

const fullScan = record<PendingFullScan>(
  {
    chain,
    walletFile: file,
    startedAt: number,
    isUnchanged: flag,
    startHeight: number,
    refusedByVersion: number,
  },
  ["walletFile"],
);

export const restoredWallets = mapOf(
  record<RestoredWallet>({ chain, walletFile: file, startHeight: number }, ["chain", "walletFile"]),
  inWalletIdentity,
);

export const directDeposit = record<Configuration["zavarDirectDeposit"]>({
  accounts: mapOf(
    record<DirectDepositAccount>(
      {
        userId: text,
        addresses: mapOf(text),
        fee: anything,
        minSwapUsd: anything,
        createdAt: number,
      },
      ["userId", "addresses"],
    ),
  ),
});

export const notesSync = mapOf(
  record<NotesSyncEntry>({
    enabled: flag,
    author: text,
    deviceId: text,
    contactsSync: flag,
    updatedAt: number,
  }),
  inWalletPath,
);

export const dataFolder = record<DataFolderRecord>(
  { current: text, former: listOf(text), hasRest: flag },
  ["current", "former"],
);

/**
 * A port goes into the wallet program's address as it is, and text such as "1@other.example:80"
 * would name another machine there: only a number will do.
 */
export function isRpcPort(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 65535;
}

/** Earlier versions kept the scan of one wallet only, and at first there was only Zano. */
export function fullScans(value: unknown, follow: Follow): unknown {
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

export function oneOf(...choices: string[]): Reader {
  return (value) => (choices.includes(value as string) ? value : undefined);
}

export function orNull(read: Reader): Reader {
  return (value, follow) => (value === null ? null : read(value, follow));
}

export function listOf(read: Reader): Reader {
  return (value, follow) =>
    Array.isArray(value)
      ? value.map((item) => read(item, follow)).filter((item) => item !== undefined)
      : undefined;
}

export function mapOf(read: Reader, readKey: KeyReader = (key) => key): Reader {
  return (value, follow) => {
    if (!isRecord(value)) return undefined;
    const entries = readEach(value, (_, item) => read(item, follow));
    return Object.fromEntries(entries.map(([key, item]) => [readKey(key, follow), item]));
  };
}

/** Unknown fields are kept: a later version may have written them. */
export function record<T>(fields: Fields<T>, required: (keyof T & string)[] = []): Reader {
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
