// The file beside a wallet that keeps what its servers said, so that an unlock shows the balance at once and only
// asks about what may have changed. Without the file, an unlock takes longer, so no problem with it is an error.
import { rmSync } from "node:fs";
import type { BitcoinNetwork } from "../../contract/records/bitcoin.js";
import { readIfExists, writeFileAtomic } from "../atomic-file.js";
import { decodeEncrypted, decryptJson, encryptJson } from "../wallets/encrypted-json.js";
import type { DecodedTx, HistoryEntry } from "./model.js";

const FORMAT = "btcw-history";
/** To be raised with every change to the content. Files of other versions are ignored. */
const FORMAT_VERSION = 1;
/** Follows the wallet file's own extension, so that this file isn't taken for a wallet. */
const FILE_SUFFIX = ".history";

export interface SavedHistory {
  tipHeight: number | null;
  /** When the wallet last asked about all of its addresses, in epoch milliseconds; null if it never finished. */
  allAskedAt: number | null;
  /** By script hash. An address that isn't here was never used. */
  histories: ReadonlyMap<string, readonly HistoryEntry[]>;
  transactions: ReadonlyMap<string, DecodedTx>;
  /** What a second server has confirmed, as the engine's claims list it. */
  confirmedClaims: readonly string[];
}

/** JSON has neither maps nor `bigint`. */
interface FileContent extends Omit<SavedHistory, "histories" | "transactions"> {
  histories: [scriptHash: string, history: [txid: string, height: number][]][];
  transactions: [
    txid: string,
    transaction: Omit<DecodedTx, "outputs"> & { outputs: [scriptHex: string, sat: string][] },
  ][];
}

export function historyFileFor(walletFile: string): string {
  return walletFile + FILE_SUFFIX;
}

/** Never throws. Returns null unless this wallet wrote the file, on this network. */
export function loadHistory(
  file: string,
  key: Uint8Array,
  network: BitcoinNetwork,
): SavedHistory | null {
  try {
    const text = readIfExists(file);
    if (text === null) return null;
    const { iv, data } = JSON.parse(text) as { iv?: unknown; data?: unknown };
    const encrypted = decodeEncrypted(iv, data);
    const content = encrypted && decryptJson(encrypted, key, boundTo(network));
    if (content) return decode(content as FileContent);
    console.warn(`[btc] ${file} is damaged, or from another wallet or version, and is replaced`);
  } catch (error) {
    console.warn(`[btc] could not read ${file}:`, (error as Error).message);
  }
  return null;
}

/** Never throws. Returns whether the file was written. */
export function saveHistory(
  file: string,
  saved: SavedHistory,
  key: Uint8Array,
  network: BitcoinNetwork,
): boolean {
  try {
    const { cipher, data } = encryptJson(encode(saved), key, boundTo(network));
    writeFileAtomic(file, JSON.stringify({ iv: cipher.iv, data }), { ownerOnly: true });
    return true;
  } catch (error) {
    console.warn(`[btc] could not write ${file}:`, (error as Error).message);
    return false;
  }
}

/** Called for a new wallet file, so that a restored wallet searches all of its addresses. Never throws. */
export function forgetHistory(walletFile: string): void {
  try {
    rmSync(historyFileFor(walletFile), { force: true });
  } catch (error) {
    console.warn("[btc] could not delete an earlier wallet's history:", (error as Error).message);
  }
}

function encode({ histories, transactions, ...rest }: SavedHistory): FileContent {
  return {
    ...rest,
    histories: [...histories].map(([scriptHash, history]) => [
      scriptHash,
      history.map(({ tx_hash, height }) => [tx_hash, height]),
    ]),
    transactions: [...transactions].map(([txid, { outputs, ...transaction }]) => [
      txid,
      {
        ...transaction,
        outputs: outputs.map(({ scriptHex, valueSat }) => [scriptHex, String(valueSat)]),
      },
    ]),
  };
}

function decode({ histories, transactions, ...rest }: FileContent): SavedHistory {
  return {
    ...rest,
    histories: new Map(
      histories.map(([scriptHash, history]) => [
        scriptHash,
        history.map(([tx_hash, height]) => ({ tx_hash, height })),
      ]),
    ),
    transactions: new Map(
      transactions.map(([txid, { outputs, ...transaction }]) => [
        txid,
        {
          ...transaction,
          outputs: outputs.map(([scriptHex, sat]) => ({ scriptHex, valueSat: BigInt(sat) })),
        },
      ]),
    ),
  };
}

/** Binds a file to its version and network, so that it can't be opened for another. */
function boundTo(network: BitcoinNetwork): string {
  return `${FORMAT}:${FORMAT_VERSION}:${network}`;
}
