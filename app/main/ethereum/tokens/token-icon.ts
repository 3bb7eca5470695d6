// Icons for tokens that don't come with the pages. The price source has one for most contracts, and each is
// fetched only once.
import { readFileSync } from "node:fs";
import path from "node:path";
import { COINGECKO_URL } from "../../../contract/build-settings.js";
import { validateAddress } from "../../../contract/ethereum-address.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import type { Monogram } from "../../../contract/records/ethereum.js";
import { tokenMonogram } from "../../../contract/token-monogram.js";
import { writeFileAtomic } from "../../atomic-file.js";
import { getUserDataPaths } from "../../config/folders.js";
import { sniffImageMime } from "../../image-type.js";

const COINGECKO_CONTRACT_URL = `${COINGECKO_URL}/api/v3/coins/ethereum/contract/`;
const ICON_FETCH_TIMEOUT_MS = 8000;
const MAX_ICON_BYTES = 512 * 1024;
const ICON_FOLDER = "eth-token-icons";

interface IconOptions {
  timeoutMs?: number;
  fetchImpl?: typeof fetch;
}

/** Never throws: without an icon there is still the monogram. */
export async function tokenIcon(
  { address, symbol }: { address: string; symbol: string },
  options?: IconOptions,
): Promise<{ dataUrl: string | null; monogram: Monogram }> {
  const contract = address.trim();
  const icon = await findIcon(contract, options).catch(() => null);
  const type = icon && sniffImageMime(icon);
  const dataUrl = type && `data:${type};base64,${icon.toString("base64")}`;
  return { dataUrl, monogram: tokenMonogram(symbol, contract) };
}

async function findIcon(contract: string, options?: IconOptions): Promise<Buffer | null> {
  const verdict = validateAddress(contract);
  if (!verdict.ok) return null;
  const address = verdict.address.toLowerCase();
  const file = path.join(getUserDataPaths().userData, ICON_FOLDER, `${address}.png`);
  try {
    return readFileSync(file);
  } catch {
    const icon = await fetchIcon(address, options);
    if (icon) writeFileAtomic(file, icon);
    return icon;
  }
}

async function fetchIcon(
  address: string,
  { timeoutMs = ICON_FETCH_TIMEOUT_MS, fetchImpl }: IconOptions = {},
): Promise<Buffer | null> {
  const coin = await fetchWhole(COINGECKO_CONTRACT_URL + address, { timeoutMs, fetchImpl });
  if (!coin.ok) return null;
  const { image } = (await coin.json()) as { image?: Partial<Record<"small" | "thumb", unknown>> };
  const source = image?.small ?? image?.thumb;
  if (typeof source !== "string" || !source.startsWith("https://")) return null;
  const limits = { timeoutMs, fetchImpl, maxBytes: MAX_ICON_BYTES };
  const answer = await fetchWhole(source, limits);
  const icon = Buffer.from(await answer.arrayBuffer());
  // A login page has a success status, too, and would be cached for good.
  return answer.ok && sniffImageMime(icon) ? icon : null;
}
