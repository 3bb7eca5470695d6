const PACKET_BYTES = 1024;

/**
 * Sends small messages together, so that eavesdroppers can't tell them apart by their size: once a packet is full
 * or `pauseMs` have passed since the last one. Blanks fill it up. The first packet of a connection goes at once.
 */
export function createPackets(write: (packet: Buffer) => void, pauseMs: () => number) {
  let waiting = "";
  let sentBytes = 0;
  let sentAt = 0;
  let timer: NodeJS.Timeout | undefined;

  function flush() {
    clearTimeout(timer);
    timer = undefined;
    if (!waiting) return;
    const end = "}\n";
    const packet = waiting.slice(0, -end.length).padEnd(PACKET_BYTES - end.length) + end;
    sentBytes += waiting.length;
    sentAt = performance.now();
    waiting = "";
    write(Buffer.from(packet));
  }

  return {
    flush,
    /** `line` is a JSON object and the end of the line. */
    add(line: string) {
      waiting += line;
      const waitMs = sentAt + pauseMs() - performance.now();
      if (waiting.length >= PACKET_BYTES || sentBytes < PACKET_BYTES || waitMs <= 0) flush();
      else timer ??= setTimeout(flush, waitMs);
    },
  };
}
