// The server's side of a WebSocket, as far as text messages need it (RFC 6455).
import { createHash } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";

/**
 * RFC 6455 fixes this string; hashed together with the client's key, it proves that the server
 * understood the handshake.
 */
const KEY_SUFFIX = "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
const TEXT = 1;
const CLOSE = 8;
const PING = 9;
const PONG = 10;

export function acceptWebSocket(
  request: IncomingMessage,
  socket: Duplex,
  onText: (text: string) => void,
) {
  const key = String(request.headers["sec-websocket-key"]);
  const accept = createHash("sha1").update(`${key}${KEY_SUFFIX}`).digest("base64");
  socket.write(
    `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`,
  );
  // Without a listener, Node throws a socket's error event as an exception, which would end the
  // whole program.
  socket.on("error", () => {});
  let isLost = false;
  function send(kind: number, text: string): void {
    // Pongs pass through here too, so a lost connection leaves pings unanswered.
    if (!isLost) socket.write(writeFrame(kind, text));
  }
  // Holds bytes that don't make a whole frame yet: a chunk can end inside a frame or carry
  // several.
  let received = Buffer.alloc(0);
  socket.on("data", (chunk: Buffer) => {
    if (isLost) return;
    received = Buffer.concat([received, chunk]);
    for (let frame = readFrame(received); frame; frame = readFrame(received)) {
      received = received.subarray(frame.size);
      if (frame.kind === TEXT) onText(frame.text);
      if (frame.kind === PING) send(PONG, frame.text);
      if (frame.kind === CLOSE) socket.end();
    }
  });
  return {
    sendText: (text: string) => send(TEXT, text),
    ping: () => send(PING, ""),
    drop: () => void socket.destroy(),
    /** Nothing gets through any more, and neither side is told. */
    lose: () => void (isLost = true),
  };
}

/** A client masks what it sends. Null until the frame is whole. */
function readFrame(bytes: Buffer): { kind: number; text: string; size: number } | null {
  if (bytes.length < 2) return null;
  const short = bytes[1]! & 0x7f;
  // A short length of 126 means that two more bytes hold the length, 127 that eight do. The mask
  // follows them, at byte 2, 4 or 10.
  const start = short === 126 ? 4 : short === 127 ? 10 : 2;
  if (bytes.length < start) return null;
  const length =
    start === 4 ? bytes.readUInt16BE(2) : start === 10 ? Number(bytes.readBigUInt64BE(2)) : short;
  // Five bytes of content give 2 + 4 + 5 = 11.
  const size = start + 4 + length;
  if (bytes.length < size) return null;
  const mask = bytes.subarray(start, start + 4);
  // The four mask bytes repeat, so byte 5 is combined with mask byte 1.
  const content = bytes.subarray(start + 4, size).map((byte, i) => byte ^ mask[i % 4]!);
  return { kind: bytes[0]! & 0xf, text: Buffer.from(content).toString(), size };
}

function writeFrame(kind: number, text: string): Buffer {
  // The length in the head counts UTF-8 bytes, not characters.
  const content = Buffer.from(text);
  const head = Buffer.alloc(content.length < 126 ? 2 : 10);
  // The high bit marks the frame as final, so each message is one frame.
  head[0] = 0x80 | kind;
  if (content.length < 126) head[1] = content.length;
  else {
    head[1] = 127;
    head.writeBigUInt64BE(BigInt(content.length), 2);
  }
  return Buffer.concat([head, content]);
}
