// Logos of the assets that the bridge pays out. Pages may only show data URLs, and need the logos offline, too.
import { readFileSync, statSync } from "node:fs";
import path from "node:path";
import {
  STABLECOIN_BRIDGE_PAGE_URL,
  STABLECOIN_SITE_URL,
} from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { writeFileAtomic } from "../../atomic-file.js";
import { sniffImageMime } from "../../image-type.js";
import { isSuccess } from "./transport.js";

const LOGO_HOSTS = [STABLECOIN_BRIDGE_PAGE_URL, STABLECOIN_SITE_URL];
/** Can't name another host, or a file outside the folder. */
export const LOGO_PATH = /^\/img\/([a-z\d][\w.-]{0,80})$/i;
const LOGO_TTL_MS = 30 * 24 * 60 * 60_000;
const LOGO_TIMEOUT_MS = 20_000;
const LOGO_MAX_BYTES = 512 * 1024;

interface LogoOptions {
  fetchImpl?: typeof fetch;
  now?: () => number;
}

export function createLogos({ fetchImpl, now = Date.now }: LogoOptions = {}) {
  const running = new Map<string, Promise<Buffer | null>>();

  async function fetchLogo(logoPath: string): Promise<Buffer | null> {
    const limits = { timeoutMs: LOGO_TIMEOUT_MS, maxBytes: LOGO_MAX_BYTES, fetchImpl };
    for (const host of LOGO_HOSTS) {
      const request = { redirect: "manual" } as const;
      const answer = await fetchWhole(host + logoPath, limits, request).catch(() => null);
      const body = answer && Buffer.from(await answer.arrayBuffer());
      // A captive portal answers every request with its login page.
      if (body && isSuccess(answer.status) && sniffImageMime(body)) return body;
    }
    return null;
  }

  async function fetchAndKeep(logoPath: string, file: string): Promise<Buffer | null> {
    const logo = await fetchLogo(logoPath);
    try {
      if (logo) writeFileAtomic(file, logo);
    } catch {
      // The logo is fetched again next time.
    }
    return logo;
  }

  function fetchOnce(logoPath: string, file: string): Promise<Buffer | null> {
    const fetching =
      running.get(logoPath) ?? fetchAndKeep(logoPath, file).finally(() => running.delete(logoPath));
    running.set(logoPath, fetching);
    return fetching;
  }

  /** Returns the logo at a path of the bridge's page as a data URL, or "" if there is none. Never rejects. */
  return async function logoDataUrl(givenPath: string, cacheFolder: string): Promise<string> {
    const logoPath = givenPath.trim();
    const [, name] = LOGO_PATH.exec(logoPath) ?? [];
    if (!name) return "";
    const file = path.join(cacheFolder, name);
    const kept = readKept(file);
    if (kept && now() - kept.since < LOGO_TTL_MS) return toDataUrl(kept.logo);
    const logo = (await fetchOnce(logoPath, file)) ?? kept?.logo;
    return logo ? toDataUrl(logo) : "";
  };
}

function readKept(file: string): { logo: Buffer; since: number } | null {
  try {
    const logo = readFileSync(file);
    return sniffImageMime(logo) && { logo, since: statSync(file).mtimeMs };
  } catch {
    return null;
  }
}

function toDataUrl(logo: Buffer): string {
  return `data:${sniffImageMime(logo)};base64,${logo.toString("base64")}`;
}
