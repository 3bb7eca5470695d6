// Logos for coins that a page has none for. Pages get them as data URLs, so they load nothing from outside, and
// a cached logo also shows offline.
import { readFile, stat } from "node:fs/promises";
import path from "node:path";
import { COIN_ICON_CDN_URL } from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import type { CoinIconAnswer } from "../../../contract/records/swap-requests.js";
import { writeFileAtomic } from "../../atomic-file.js";
import { getUserDataPaths } from "../../config/folders.js";
import { sniffImageMime } from "../../image-type.js";
import { RENDERER_DIR } from "../../window/app-pages.js";

const ZAVAR_ICON_TTL_MS = 30 * 24 * 60 * 60 * 1000;
const FETCH_TIMEOUT_MS = 30_000;
const MAX_ICON_BYTES = 512 * 1024;
const ICON_FOLDER = "zavar-icons";
/** Only keys of this form can become part of a file name. */
const KEY = /^[a-z0-9]{1,16}$/;
const BUNDLED_FOLDERS = ["assets/zavar", "assets"].map((folder) => path.join(RENDERER_DIR, folder));

/** Finds a logo by the coin's symbol in any letter case. Never rejects. */
export function createCoinIcons({ fetchImpl }: { fetchImpl?: typeof fetch } = {}) {
  const running = new Map<string, Promise<CoinIconAnswer>>();
  /** Keys that the source has no logo for. */
  const misses = new Set<string>();

  async function find(key: string): Promise<CoinIconAnswer> {
    const file = path.join(getUserDataPaths().userData, ICON_FOLDER, `${key}.png`);
    const kept = await readKept(file);
    if (kept?.isFresh) return answer(kept.icon, "cache");

    const fetched = misses.has(key) ? null : await fetchIcon(key);
    if (fetched) {
      keep(file, fetched);
      return answer(fetched, "cdn");
    }
    if (kept) return answer(kept.icon, "stale-cache");
    const bundled = await readBundled(key);
    if (bundled) return answer(bundled.icon, "bundled", bundled.type);
    return { ok: false, error: `No icon available for "${key}"` };
  }

  async function fetchIcon(key: string): Promise<Buffer | null> {
    try {
      const limits = { timeoutMs: FETCH_TIMEOUT_MS, maxBytes: MAX_ICON_BYTES, fetchImpl };
      const response = await fetchWhole(`${COIN_ICON_CDN_URL}/${key}.png`, limits);
      if (response.status === 404) misses.add(key);
      if (!response.ok) return null;
      const icon = Buffer.from(await response.arrayBuffer());
      // A captive portal's login page also has a success status, and would be cached for a month.
      if (sniffImageMime(icon) === "image/png") return icon;
      console.warn(`[zavar] icon CDN returned non-PNG for ${key} — ignoring`);
    } catch (error) {
      console.warn(`[zavar] icon CDN fetch failed for ${key}`, (error as Error).message);
    }
    return null;
  }

  return async function findIcon(given: unknown): Promise<CoinIconAnswer> {
    const key = typeof given === "string" ? given.trim().toLowerCase() : "";
    if (!KEY.test(key)) return { ok: false, error: "Invalid icon key" };
    const search = running.get(key) ?? find(key).finally(() => running.delete(key));
    running.set(key, search);
    return search;
  };
}

async function readKept(file: string): Promise<{ icon: Buffer; isFresh: boolean } | null> {
  try {
    const { mtimeMs } = await stat(file);
    return { icon: await readFile(file), isFresh: Date.now() - mtimeMs < ZAVAR_ICON_TTL_MS };
  } catch {
    return null;
  }
}

function keep(file: string, icon: Buffer): void {
  try {
    writeFileAtomic(file, icon);
  } catch (error) {
    console.warn("[zavar] icon cache write failed:", (error as Error).message);
  }
}

async function readBundled(key: string): Promise<{ icon: Buffer; type: string } | null> {
  for (const folder of BUNDLED_FOLDERS) {
    for (const [ending, type] of [
      ["png", "image/png"],
      ["svg", "image/svg+xml"],
    ] as const) {
      const icon = await readFile(path.join(folder, `${key}.${ending}`)).catch(() => null);
      if (icon) return { icon, type };
    }
  }
  return null;
}

function answer(
  icon: Buffer,
  source: "cache" | "cdn" | "stale-cache" | "bundled",
  type = "image/png",
): CoinIconAnswer {
  return { ok: true, dataUrl: `data:${type};base64,${icon.toString("base64")}`, source };
}
