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
  /** The page's run, by which its order finds the deposit. */
  runId: string;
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
  /** The deposit's nonce, once the network has shown it. */
  nonce?: number;
  /** Why nothing was deposited, in the wallet's own words. Missing while that isn't certain. */
  notDeposited?: string;
  /** The same from earlier versions, which quoted Ethereum endpoints, so that a stranger may have written it. */
  failure?: string;
  /**
   * Until when an outside wallet can still make the deposit that it was asked for, in epoch milliseconds. 0
   * once it has answered.
   */
  openUntil?: number;
  /** Until a wallet may send the deposit. */
  isUnsent?: true;
}

const MAX_ENTRIES = 50;
const CUT_OFF_TEXT =
  "The application was closed before this deposit was signed, so nothing was deposited. You can start it again.";
const FAILED_TEXT = "This deposit failed, and nothing was deposited. You can start it again.";
const NOT_RECORDED_TEXT =
  "The wallet couldn't save a record of this deposit, so nothing was deposited. Free some disk space, then try again.";

/** The deposits of this process that no wallet may send yet. */
const unsent = new Set<string>();

export function bridgeDepositsPath(): string {
  return path.join(desktop.getFolder("userData"), "bridge-deposits.json");
}

/** Returns once the entry would survive a power failure. If it throws, nothing may be broadcast. */
export function appendBridgeDeposit(entry: BridgeDepositEntry): void {
  writeEntries([...readBridgeDeposits(), { ...entry, isUnsent: true }].slice(-MAX_ENTRIES));
  unsent.add(entry.uuid);
}

/**
 * Saved because the transaction may fail long after its run has ended. If this throws before the deposit is sent,
 * it mustn't be.
 */
export function noteDepositHash(uuid: string, depositTxHash: string): void {
  noteSending(uuid, { depositTxHash });
}

/** Saved because nodes forget a transaction as soon as another takes its place. */
export function noteDepositNonce(uuid: string, nonce: number): void {
  note(uuid, { nonce });
}

/** Saved because the page that started the deposit may be gone, and a later one asks. */
export function noteFailedDeposit(uuid: string, notDeposited: string): void {
  note(uuid, { notDeposited });
}

/**
 * Saved because the application may close while the wallet still shows the request. If this throws, the wallet
 * mustn't be asked.
 */
export function noteOpenRequest(uuid: string, openUntil: number): void {
  noteSending(uuid, { openUntil });
}

/** When the last open request to an outside wallet ends; 0 without one. Throws if the file can't be read. */
export function findOpenRequest(): number {
  return Math.max(0, ...readBridgeDeposits().map((entry) => num(asRecord(entry).openUntil)));
}

/** What isn't known is "". */
export function findDeposit(uuid: string): { failure: string; depositTxHash: string } {
  const entry = findEntry(uuid);
  const isCutOff = entry.isUnsent === true && !unsent.has(uuid);
  const unexplained = entry.failure ? FAILED_TEXT : isCutOff ? CUT_OFF_TEXT : "";
  return {
    failure: asText(entry.notDeposited) || unexplained,
    depositTxHash: asText(entry.depositTxHash),
  };
}

/** The account that signs the deposit, and the nonce as far as the network has shown it. */
export function findSender(uuid: string): { account: string; nonce?: number } {
  const { ethAccount, nonce } = findEntry(uuid);
  return { account: asText(ethAccount), ...(typeof nonce === "number" && { nonce }) };
}

function findEntry(uuid: string): Record<string, unknown> {
  try {
    return asRecord(readBridgeDeposits().find((entry) => asRecord(entry).uuid === uuid));
  } catch {
    // The next lookup may succeed.
    return {};
  }
}

/** The uuid of the deposit that a run has recorded. "" if there is none, or if the file can't be read. */
export function findRunDeposit(runId: string): string {
  try {
    return asText(
      asRecord(readBridgeDeposits().find((entry) => asRecord(entry).runId === runId)).uuid,
    );
  } catch {
    return "";
  }
}

/** From the first such note on, the deposit may be sent. Without it, a restart would call the deposit unsent. */
function noteSending(uuid: string, news: Partial<BridgeDepositEntry>): void {
  if (!unsent.has(uuid)) return note(uuid, news);
  try {
    change(uuid, { ...news, isUnsent: undefined });
  } catch (error) {
    throw new Error(NOT_RECORDED_TEXT, { cause: error });
  }
  unsent.delete(uuid);
}

function note(uuid: string, news: Partial<BridgeDepositEntry>): void {
  try {
    change(uuid, news);
  } catch (error) {
    console.warn("[bridge] what became of a deposit could not be noted:", error);
  }
}

function change(uuid: string, news: Partial<BridgeDepositEntry>): void {
  const entries = readBridgeDeposits();
  const entry = entries.find((entry) => asRecord(entry).uuid === uuid);
  if (!entry) return;
  Object.assign(entry, news);
  writeEntries(entries);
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
