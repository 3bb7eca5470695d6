import { crc32, deflateSync } from "node:zlib";
import { encodeQR } from "qr";

/** A multiple of 8, so that every row of pixels fills its bytes. */
const WIDTH_PX = 240;
const LIGHT_AND_DARK = Buffer.from("ffffff0c0c3a", "hex");

/** A QR code as a PNG image in a data URL. */
export function createQrImage(text: string): string {
  const modules = encodeQR(text, "raw", { ecc: "medium", border: 1 });
  const header = Buffer.alloc(13);
  header.writeUInt32BE(WIDTH_PX, 0);
  header.writeUInt32BE(WIDTH_PX, 4);
  // One bit per pixel, colours from a palette.
  header.set([1, 3], 8);
  const png = Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    pngChunk("IHDR", header),
    pngChunk("PLTE", LIGHT_AND_DARK),
    pngChunk("IDAT", deflateSync(drawPixels(modules))),
    pngChunk("IEND", Buffer.alloc(0)),
  ]);
  return `data:image/png;base64,${png.toString("base64")}`;
}

function pngChunk(type: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(type, "latin1"), data]);
  const chunk = Buffer.alloc(content.length + 8);
  chunk.writeUInt32BE(data.length, 0);
  content.copy(chunk, 4);
  chunk.writeUInt32BE(crc32(content), chunk.length - 4);
  return chunk;
}

/** One bit per pixel; every row begins with its filter, 0 for none. */
function drawPixels(modules: boolean[][]): Buffer {
  const moduleAt = (pixel: number) => Math.floor((pixel * modules.length) / WIDTH_PX);
  const rowBytes = 1 + WIDTH_PX / 8;
  const pixels = Buffer.alloc(WIDTH_PX * rowBytes);
  for (let y = 0; y < WIDTH_PX; y++) {
    for (let x = 0; x < WIDTH_PX; x++) {
      if (!modules[moduleAt(y)]?.[moduleAt(x)]) continue;
      pixels[y * rowBytes + 1 + (x >> 3)]! |= 0x80 >> (x & 7);
    }
  }
  return pixels;
}
