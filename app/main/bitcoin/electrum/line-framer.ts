// Splits what a server sends into lines, however it arrives in pieces.
import { isAscii } from "node:buffer";

/** A large answer is one line, but an endless one must not fill the memory. */
export const MAX_BUFFER_BYTES = 32 * 1024 * 1024;

/**
 * Parsing 32 MB of empty lists would take ten seconds, during which the whole application would freeze. The
 * longest history that servers give out, of 125,000 transactions, has fewer parts.
 */
export const MAX_PARTS = 500_000;

const NEWLINE = 0x0a;
const [COMMA, BRACKET, BRACE] = Buffer.from(",[{");

export class LineFramer {
  /** The line that hasn't ended yet. Its pieces are joined only once, when it ends. */
  #pieces: Buffer[] = [];
  #waitingBytes = 0;

  constructor(readonly onLine: (line: string) => void) {}

  push(chunk: Buffer): void {
    if (this.#waitingBytes + chunk.length > MAX_BUFFER_BYTES) {
      this.#empty();
      throw new Error("Electrum framing buffer overflow");
    }
    let start = 0;
    for (let end = chunk.indexOf(NEWLINE); end >= 0; end = chunk.indexOf(NEWLINE, start)) {
      const bytes = Buffer.concat([...this.#pieces, chunk.subarray(start, end)]);
      this.#empty();
      if (hasTooManyParts(bytes)) throw new Error("Electrum message with too many parts");
      // Decoding a large transaction as Latin-1 takes a hundredth of the time.
      const line = bytes.toString(isAscii(bytes) ? "latin1" : "utf8");
      start = end + 1;
      // Some servers put a carriage return before the newline.
      if (line.trim()) this.onLine(line.replace(/\r$/, ""));
    }
    if (start === chunk.length) return;
    this.#pieces.push(chunk.subarray(start));
    this.#waitingBytes += chunk.length - start;
  }

  #empty(): void {
    this.#pieces = [];
    this.#waitingBytes = 0;
  }
}

function hasTooManyParts(line: Buffer): boolean {
  if (line.length <= MAX_PARTS) return false;
  let parts = 0;
  // An iterator would take ten times as long.
  for (let at = 0; at < line.length; at++) {
    const byte = line[at];
    if (byte === COMMA || byte === BRACKET || byte === BRACE) parts++;
  }
  return parts > MAX_PARTS;
}
