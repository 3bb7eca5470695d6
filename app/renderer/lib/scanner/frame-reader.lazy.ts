// Reads QR codes from the camera's picture. A separate script, since few visits to a page need it.
import { decodeQR } from "qr/decode.js";

/** Returns the text of the code in the picture, or "". */
export type FrameReader = (video: HTMLVideoElement) => string;

/** Enough for a dense code at arm's length to keep a few pixels per module. */
const MAX_FRAME_SIDE = 960;

declare global {
  var createFrameReader: (() => FrameReader) | undefined;
}
globalThis.createFrameReader = createFrameReader;

/** Use one reader per scan, since it holds the last frame for as long as it exists. */
function createFrameReader(): FrameReader {
  const canvas = document.createElement("canvas");
  const surface = canvas.getContext("2d", { willReadFrequently: true })!;

  return (video) => {
    const { videoWidth, videoHeight, readyState } = video;
    if (readyState < video.HAVE_CURRENT_DATA || !videoWidth) return "";
    const scale = Math.min(1, MAX_FRAME_SIDE / Math.max(videoWidth, videoHeight));
    const width = Math.round(videoWidth * scale);
    const height = Math.round(videoHeight * scale);
    if (canvas.width !== width || canvas.height !== height)
      Object.assign(canvas, { width, height });

    surface.drawImage(video, 0, 0, width, height);
    try {
      return decodeQR(surface.getImageData(0, 0, width, height));
    } catch {
      return "";
    }
  };
}
