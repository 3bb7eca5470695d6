// The wallet program's own log, where the progress of a scan shows while the program answers no call.
import { chmodSync, closeSync, openSync, readSync, statSync, truncateSync } from "node:fs";
import path from "node:path";
import { createLineReader } from "../../wallet-program/output-tail.js";
import { toProgramPath } from "./wallet-path.js";

const WALLET_LOG_READ_CAP = 65_536;
const MAX_LOG_BYTES = 5 * 1024 * 1024;
const OWNER_ONLY = 0o600;

export function walletLogBeside(program: string): string {
  return path.join(path.dirname(program), "simplewallet.log");
}

/** Creates the log if the program hasn't yet, so that only the owner can read the payments and addresses in it. */
export function prepareWalletLog(file: string): void {
  try {
    closeSync(openSync(file, "a", OWNER_ONLY));
    chmodSync(file, OWNER_ONLY);
  } catch (error) {
    console.warn("[sw] wallet log:", (error as Error).message);
  }
  limitWalletLog(file, sizeOf(file));
}

/**
 * The program never starts a new log by itself, and an open wallet writes tens of megabytes a day. It
 * keeps the file open, so only emptying it in place frees space.
 */
function limitWalletLog(file: string, size: number): boolean {
  if (size <= MAX_LOG_BYTES) return false;
  try {
    truncateSync(file);
    return true;
  } catch {
    // A log that can't be emptied only takes up space.
    return false;
  }
}

/**
 * Passes on whole lines of the program's output, without the fields of the payments that it prints: strangers write the
 * messages in them, which may look like the program's own lines.
 */
export function createTrustedLineReader(rest?: string) {
  const wholeLines = createLineReader(rest);
  const isField = (line: string) => line.trimStart().startsWith('"');
  return (chunk: string): string =>
    wholeLines(chunk)
      .split("\n")
      .filter((line) => !isField(line))
      .join("\n");
}

/** Stands for the lost beginning of a line, which may be part of a message. */
const LOST = '"';

/**
 * Returns the trusted lines that were appended since the last call. With `withEarlier` the first call also returns what
 * earlier programs wrote. A log that has grown too large is emptied right after it was read, when it holds nothing new.
 * Only one reader may do that, or the others would miss lines.
 */
export function createLogReader(
  file: string,
  { withEarlier = false, mayEmpty = true } = {},
): () => string {
  // The last character tells whether another wallet's program is in the middle of a line.
  let offset = withEarlier ? 0 : Math.max(0, sizeOf(file) - 1);
  let trustedLines = createTrustedLineReader(offset ? LOST : "");
  let cap = withEarlier ? MAX_LOG_BYTES : WALLET_LOG_READ_CAP;
  return () => {
    try {
      const size = sizeOf(file);
      if (size === offset) return "";
      // A shorter file is a new one, or was emptied while the program was writing.
      const start = Math.max(size < offset ? 0 : offset, size - cap);
      if (start !== offset) trustedLines = createTrustedLineReader(LOST);
      cap = WALLET_LOG_READ_CAP;
      offset = size;
      const text = trustedLines(readText(file, start, size));
      if (mayEmpty && limitWalletLog(file, size)) offset = 0;
      return text;
    } catch {
      return "";
    }
  };
}

/** What the program calls a wallet in its output. */
export const walletNameOf = (address: string): string => address.slice(0, 6);

/**
 * The name and the address of the wallet that was opened from this file, and where the output tells them. All are
 * undefined until then.
 */
export function findLoadedWallet(output: string, walletFile: string) {
  const openings = output.matchAll(
    /\[W:(\w+)\] Loaded wallet file ([^]+?) with public address (\w+), file_size/g,
  );
  const printed = asPrinted(toProgramPath(walletFile));
  const opening = Array.from(openings).findLast(([, , file]) => file === printed);
  return { name: opening?.[1], address: opening?.[3], index: opening?.index };
}

export const findWalletName = (output: string, walletFile: string): string | undefined =>
  findLoadedWallet(output, walletFile).name;

/** The program prints only the last byte of each letter's code, which may even be a line break. */
function asPrinted(file: string): string {
  return Buffer.from(Array.from(file, (letter) => letter.codePointAt(0)!)).toString();
}

/** Leaves out what the programs of other wallets have written to the same log. */
export function ownLines(text: string, walletName: string | undefined): string {
  const isOwn = (line: string) => {
    const name = /\[W:(\w+)\]/.exec(line)?.[1];
    return !name || name === walletName;
  };
  return text.split("\n").filter(isOwn).join("\n");
}

function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}

function readText(file: string, start: number, end: number): string {
  const handle = openSync(file, "r");
  try {
    const buffer = Buffer.alloc(end - start);
    return buffer.toString("utf8", 0, readSync(handle, buffer, 0, buffer.length, start));
  } finally {
    closeSync(handle);
  }
}
