// The links and the shortened amounts of a row in the swap history.
import {
  BITCOIN_EXPLORER_URL,
  ETHEREUM_EXPLORER_URL,
  MONERO_EXPLORER_URL,
  TRON_EXPLORER_URL,
  ZANO_EXPLORER_URL,
  ZCASH_EXPLORER_URL,
} from "../../../contract/build-settings.js";
import type { Chain, NETWORKS } from "../../../contract/networks.js";
import { networkName } from "./asset-catalogue.js";
import type { SwapHistoryEntry } from "./history-entry.js";
import { validTxHash } from "./order/tx-ids.js";

export interface SwapLink {
  label: string;
  hash: string;
  /** The transaction's page at an explorer; "" on a network without a known one. */
  url: string;
}

interface Explorer {
  chain: string;
  /** A transaction's id is appended to it. */
  url: string;
}
type OwnNetwork = (typeof NETWORKS)[Chain]["ticker"];

/** Keyed by network, as orders name it. */
const EXPLORERS: Readonly<Record<string, Explorer>> = {
  ZANO: { chain: "Zano", url: `${ZANO_EXPLORER_URL}/transaction/` },
  ETH: { chain: "Ethereum", url: `${ETHEREUM_EXPLORER_URL}/tx/` },
  TRX: { chain: "Tron", url: `${TRON_EXPLORER_URL}/#/transaction/` },
  XMR: { chain: "Monero", url: `${MONERO_EXPLORER_URL}/tx/` },
  BTC: { chain: "Bitcoin", url: `${BITCOIN_EXPLORER_URL}/tx/` },
  ZEC: { chain: "Zcash", url: `${ZCASH_EXPLORER_URL}/zcash/transaction/` },
} satisfies Record<OwnNetwork, Explorer> & Record<string, Explorer>;
const AMOUNT_TEXT = /^(\d[\d,]*(?:\.\d+)?)?(\s*[a-z\d]{1,12}(?: \([a-z\d-]{1,12}\))?)?$/i;
const PLAIN_HASH = /^[a-z\d]{32,128}$/i;

/** The transactions of both sides. */
export function swapHistoryLinks(entry: SwapHistoryEntry): SwapLink[] {
  const { kind, txId, envelope: order } = entry;
  const { depositHash, payoutHash, hashOut } = order?.envelope ?? {};
  const networkFrom = kind === "native" ? "ZANO" : order?.networkFrom;
  const deposit = linkTransaction(networkFrom, [order?.payTxId, depositHash, txId]);
  const payout = linkTransaction(order?.networkTo, [payoutHash, hashOut?.hash]);
  return [deposit, payout?.hash === deposit?.hash ? null : payout].filter((link) => link !== null);
}

/** Shortens an amount with its asset for a title. "" for any other text: providers could once name the asset. */
export function prettySwapAmountText(text: string): string {
  const [shown = "", digits, asset = ""] = AMOUNT_TEXT.exec(text) ?? [];
  const amount = Number(digits);
  if (!Number.isFinite(amount)) return shown;
  if (amount >= 1000) {
    return amount.toLocaleString("en-US", { maximumFractionDigits: 2 }) + asset;
  }
  return Number(amount >= 1 ? amount.toFixed(4) : amount.toPrecision(4)) + asset;
}

/** Links the first id that can be a transaction's hash. A provider's own link could lead anywhere. */
export function linkTransaction(network: string | undefined, ids: unknown[]): SwapLink | null {
  const code = network?.trim().toUpperCase() ?? "";
  const hash = ids.map((id) => validTxHash(code, id)).find(Boolean);
  if (!hash) return null;
  if (Object.hasOwn(EXPLORERS, code)) {
    const { chain, url } = EXPLORERS[code]!;
    return { label: `${chain} transaction`, hash, url: url + encodeURIComponent(hash) };
  }
  const label = `${networkName(code) || "Other"} transaction`;
  return PLAIN_HASH.test(hash) ? { label, hash, url: "" } : null;
}
