// The file with the settlement key of every deposit on Ethereum. Without its key, there is no way to find what
// the bridge owes for a deposit, so a file that may hold keys is never overwritten.
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { readIfExists, writeFileAtomic } from "../../atomic-file.js";
import { setAside } from "../../damaged-files.js";
import { asRecord, asText, num } from "../read-values.js";

export interface BridgeDepositEntry {
  /** The settlement key. */
  uuid: string;
  /** The token's symbol. */
  token: string;
  /** As given in the request. */
  amount: string;
  zanoAddress: string;
  /** The account that signs, in lower case. */
  ethAccount: string;
  /** In epoch milliseconds. */
  createdAt: number;
  /** Missing until the deposit is signed, and for good if an outside wallet's answer was lost. */
  depositTxHash?: string;
  /** Why nothing was deposited, worded for the user. Missing while that isn't certain. */
  failure?: string;
  /**
   * Until when an outside wallet can still make the deposit that it was asked for, in epoch milliseconds. 0
   * once it has answered.
   */
  openUntil?: number;
}

const MAX_ENTRIES = 50;

export function bridgeDepositsPath(): string {
  return path.join(desktop.getFolder("userData"), "bridge-deposits.json");
}

/** Returns once the entry would survive a power failure. If it throws, nothing may be broadcast. */
export function appendBridgeDeposit(entry: BridgeDepositEntry): void {
  writeEntries([...readBridgeDeposits(), entry].slice(-MAX_ENTRIES));
}

/** Saved because the transaction may fail long after its run has ended. */
export function noteDepositHash(uuid: string, depositTxHash: string): void {
  note(uuid, { depositTxHash });
}

/** Saved because the page that started the deposit may be gone, and a later one asks. */
export function noteFailedDeposit(uuid: string, failure: string): void {
  note(uuid, { failure });
}

/** Saved because the application may close while the wallet still shows the request. */
export function noteOpenRequest(uuid: string, openUntil: number): void {
  note(uuid, { openUntil });
}

/** When the last open request to an outside wallet ends; 0 without one. Throws if the file can't be read. */
export function findOpenRequest(): number {
  return Math.max(0, ...readBridgeDeposits().map((entry) => num(asRecord(entry).openUntil)));
}

/** What isn't known is "". */
export function findDeposit(uuid: string): { failure: string; depositTxHash: string } {
  let entry: Record<string, unknown> = {};
  try {
    entry = asRecord(readBridgeDeposits().find((entry) => asRecord(entry).uuid === uuid));
  } catch {
    // The next lookup may succeed.
  }
  return { failure: asText(entry.failure), depositTxHash: asText(entry.depositTxHash) };
}

function note(uuid: string, news: Partial<BridgeDepositEntry>): void {
  try {
    const entries = readBridgeDeposits();
    const entry = entries.find((entry) => asRecord(entry).uuid === uuid);
    if (!entry) return;
    Object.assign(entry, news);
    writeEntries(entries);
  } catch (error) {
    console.warn("[bridge] what became of a deposit could not be noted:", error);
  }
}

function writeEntries(entries: unknown[]): void {
  writeFileAtomic(bridgeDepositsPath(), JSON.stringify(entries, null, 2), { ownerOnly: true });
}

function readBridgeDeposits(): unknown[] {
  const file = bridgeDepositsPath();
  let text: string | null;
  try {
    text = readIfExists(file);
  } catch (error) {
    throw new Error(
      `The record of earlier deposits could not be read, so no deposit was started (${path.basename(file)}: ${(error as Error).message}).`,
      { cause: error },
    );
  }
  if (text === null) return [];
  const entries = parseList(text);
  if (entries) return entries;
  const kept = setAside(file);
  console.warn(`[bridge] ${path.basename(file)} is not a list; kept as ${path.basename(kept)}`);
  return [];
}

function parseList(text: string): unknown[] | null {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : null;
  } catch {
    return null;
  }
}
