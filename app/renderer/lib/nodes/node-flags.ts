import { assetUrl } from "../page/asset-url.js";

export interface NodeFlag {
  /** A lower-case country code, or "globe" for a node in several regions. */
  flag?: string;
  /** The place in words. */
  country?: string;
}

/** A picture, because the emoji font of Windows has no flags. */
export function makeFlagImg({ flag, country = "" }: NodeFlag): HTMLImageElement | null {
  if (!flag) return null;
  const image = document.createElement("img");
  image.className = "nodeFlag";
  image.src = assetUrl(`flags/${flag}.svg`);
  image.alt = country;
  image.title = country;
  return image;
}
