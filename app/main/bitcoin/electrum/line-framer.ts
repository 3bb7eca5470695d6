// Takes the lines out of what a server sends, however it arrives in pieces.

/** A large answer is one line; an endless one must not fill the memory. */
export const MAX_BUFFER_BYTES = 32 * 1024 * 1024;

const NEWLINE = 0x0a;

export class LineFramer {
  /** The line that has not ended yet. Its pieces are joined once, when it ends. */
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
      const line = Buffer.concat([...this.#pieces, chunk.subarray(start, end)]).toString();
      this.#empty();
      start = end + 1;
      // With it goes the carriage return that some servers put before the newline.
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
