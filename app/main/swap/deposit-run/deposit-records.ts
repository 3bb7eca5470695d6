// The file with the settlement key of every deposit on Ethereum. Without its key, nobody can find what the bridge
// owes for a deposit, so a file that may hold keys is never written over.
import { readFileSync, renameSync } from "node:fs";
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { flushFolder, writeFileAtomic } from "../../atomic-file.js";

export interface BridgeDepositEntry {
  /** The settlement key. */
  uuid: string;
  /** The symbol. */
  token: string;
  /** As the request gave it. */
  amount: string;
  zanoAddress: string;
  /** The account that signs, in lower case. */
  ethAccount: string;
  /** In epoch milliseconds. */
  createdAt: number;
}

const MAX_ENTRIES = 50;

export function bridgeDepositsPath(): string {
  return path.join(desktop.getFolder("userData"), "bridge-deposits.json");
}

/** Answers once the entry outlasts a power failure. When it fails, nothing may be broadcast. */
export function appendBridgeDeposit(entry: BridgeDepositEntry): void {
  const entries = [...readBridgeDeposits(), entry].slice(-MAX_ENTRIES);
  writeFileAtomic(bridgeDepositsPath(), JSON.stringify(entries, null, 2), { ownerOnly: true });
}

function readBridgeDeposits(): unknown[] {
  const file = bridgeDepositsPath();
  let text: string;
  try {
    text = readFileSync(file, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return [];
    throw new Error(
      `The record of earlier deposits could not be read, so no deposit was started (${path.basename(file)}: ${(error as Error).message}).`,
      { cause: error },
    );
  }
  const entries = parseList(text);
  if (entries) return entries;
  const kept = file.replace(/\.json$/, `.unreadable-${Date.now()}.json`);
  renameSync(file, kept);
  flushFolder(path.dirname(file));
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
