import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { BridgeAsset } from "../../../contract/records/swap-requests.js";
import { getUserDataPaths } from "../../config/folders.js";
import { openBridge } from "./sources.js";

const ICON_FOLDER = "dazodadorozur-icons";
/** A logo that takes longer is cached when it arrives, and shows the next time. */
const ICON_WAIT_MS = 2000;

/** Everything that qUSD can be paid out as, for the pages' lists of coins. */
export async function listBridgeAssets(): Promise<{ assets: BridgeAsset[] }> {
  const bridge = openBridge();
  if (!bridge) return { assets: [] };
  const folder = path.join(getUserDataPaths().userData, ICON_FOLDER);
  const fetchIcon = async (logo: string) =>
    URL.canParse(logo) ? bridge.logoDataUrl(new URL(logo).pathname, folder).catch(() => "") : "";
  const assets = await bridge.payoutAssets();
  const waited = sleep(ICON_WAIT_MS, "", { ref: false });
  return {
    assets: await Promise.all(
      assets.map(async ({ logo, ...asset }) => ({
        ...asset,
        icon: await Promise.race([fetchIcon(logo), waited]),
      })),
    ),
  };
}
