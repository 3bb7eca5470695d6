// Import this before `renderer.ts`: it gives the browser a camera, and lets the test choose what the camera sees.
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { encodeQR } from "qr";

const WIDTH = 640;
const HEIGHT = 480;

const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-camera-"));
const film = path.join(folder, "film.y4m");
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
process.env.TEST_BROWSER_ARGS = [
  "--use-fake-device-for-media-stream",
  "--use-fake-ui-for-media-stream",
  `--use-file-for-fake-video-capture=${film}`,
].join(" ");

/** A grey picture with the code in its middle. */
function drawFrame(text: string): Buffer {
  const code = encodeQR(text, "raw", { border: 4 });
  const scale = Math.floor(HEIGHT / code.length);
  const [left, top] = [WIDTH, HEIGHT].map((side) => (side - scale * code.length) >> 1);
  const frame = Buffer.alloc((WIDTH * HEIGHT * 3) / 2, 128);
  code.forEach((cells, row) =>
    cells.forEach((isDark, column) => {
      for (let y = 0; y < scale; y++) {
        const start = (top! + row * scale + y) * WIDTH + left! + column * scale;
        frame.fill(isDark ? 16 : 235, start, start + scale);
      }
    }),
  );
  return frame;
}

/** Shows this code to every camera that starts from now on. */
export function holdUp(text: string): void {
  const header = `YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\nFRAME\n`;
  writeFileSync(film, Buffer.concat([Buffer.from(header), drawFrame(text)]));
}
// The browser looks for its cameras when it starts.
holdUp("nothing yet");
