export type ImageType = "image/png" | "image/jpeg" | "image/webp" | "image/svg+xml";

/** Comments and declarations may stand before the picture, but nothing else. */
const SVG_START =
  /^(?:<\?xml(?:(?!\?>)[^])*\?>\s*)?(?:<!--(?:(?!-->)[^])*-->\s*)*(?:<!doctype\s+svg[^>]*>\s*)?<svg[\s>]/i;

/** Goes by the bytes, since the type that a server gives may be wrong. Returns null for anything but an image. */
export function sniffImageMime(bytes: Buffer): ImageType | null {
  const begins = (text: string, at = 0) => bytes.toString("latin1", at, at + text.length) === text;
  if (bytes.length > 8 && begins("\x89PNG")) return "image/png";
  if (bytes.length > 3 && begins("\xff\xd8\xff")) return "image/jpeg";
  if (bytes.length > 12 && begins("RIFF") && begins("WEBP", 8)) return "image/webp";
  // `trimStart` also removes a byte-order mark.
  return SVG_START.test(bytes.toString("utf8", 0, 1024).trimStart()) ? "image/svg+xml" : null;
}
