import path from "node:path";
import type { BridgeAsset } from "../../../bridge/records/swap-requests.js";
import { getUserDataPaths } from "../../config/config.js";
import { openBridge } from "./sources.js";

const ICON_FOLDER = "dazodadorozur-icons";

/** Everything that qUSD can be paid out as, for the pages' lists of coins. */
export async function listBridgeAssets(): Promise<{ assets: BridgeAsset[] }> {
  const bridge = openBridge();
  if (!bridge) return { assets: [] };
  const folder = path.join(getUserDataPaths().userData, ICON_FOLDER);
  const fetchIcon = async (logo: string) =>
    URL.canParse(logo) ? bridge.logoDataUrl(new URL(logo).pathname, folder).catch(() => "") : "";
  const assets = await bridge.payoutAssets();
  return {
    assets: await Promise.all(
      assets.map(async ({ logo, ...asset }) => ({ ...asset, icon: await fetchIcon(logo) })),
    ),
  };
}
