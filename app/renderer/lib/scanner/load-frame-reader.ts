import { pageFileUrl } from "../page/asset-url.js";
import type { FrameReader } from "./frame-reader.lazy.js";

/** Loads the decoder when it is first needed, and creates a reader for one scan. */
export async function loadFrameReader(): Promise<FrameReader> {
  if (!globalThis.createFrameReader) {
    const script = document.createElement("script");
    script.src = pageFileUrl("lib/scanner/frame-reader.lazy.js");
    await new Promise((resolve, reject) => {
      script.addEventListener("load", resolve);
      script.addEventListener("error", reject);
      document.head.append(script);
    });
  }
  return globalThis.createFrameReader!();
}
