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
import type { SwapHistoryEntry } from "./history-entry.js";
import { validTxHash } from "./order/tx-ids.js";
import { providerName } from "./provider-names.js";
import { readSecureUrl } from "./read-values.js";

export interface SwapLink {
  label: string;
  /** The hash of the transaction that it leads to, or "". */
  hash: string;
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
const AMOUNT_TEXT = /^(\d+(?:\.\d+)?)(\s.*)?$/s;

/** Links to the transactions of both sides, and to the provider's page. */
export function swapHistoryLinks(entry: SwapHistoryEntry): SwapLink[] {
  const { kind, provider, txId, envelope: order } = entry;
  const { depositHash, payoutHash, hashOut } = order?.envelope ?? {};
  const networkFrom = kind === "native" ? "ZANO" : order?.networkFrom;
  const deposit = linkTransaction(networkFrom, [order?.payTxId, depositHash, txId]);
  const payout = linkTransaction(order?.networkTo, [payoutHash, hashOut?.hash], entry.explorerUrl);
  const tracking = readSecureUrl(entry.trackingUrl);
  return [
    deposit,
    payout?.hash === deposit?.hash ? null : payout,
    tracking ? { label: `Track on ${providerName(provider)}`, hash: "", url: tracking } : null,
  ].filter((link) => link !== null);
}

/** Shortens an amount with its asset for a title. Returns any other text unchanged. */
export function prettySwapAmountText(text: string): string {
  const [, digits, asset = ""] = AMOUNT_TEXT.exec(text) ?? [];
  const amount = Number(digits);
  if (!Number.isFinite(amount)) return text;
  if (amount >= 1000) {
    return amount.toLocaleString("en-US", { maximumFractionDigits: 2 }) + asset;
  }
  return Number(amount >= 1 ? amount.toFixed(4) : amount.toPrecision(4)) + asset;
}

/**
 * Links the first id that can be a transaction's hash. `payoutUrl` is the provider's own link, for networks
 * whose explorer isn't known here.
 */
export function linkTransaction(
  network: string | undefined,
  ids: unknown[],
  payoutUrl = "",
): SwapLink | null {
  const code = network?.trim().toUpperCase() ?? "";
  const hash = ids.map((id) => validTxHash(code, id)).find(Boolean);
  if (!hash) return null;
  if (Object.hasOwn(EXPLORERS, code)) {
    const { chain, url } = EXPLORERS[code]!;
    return { label: `${chain} transaction`, hash, url: url + encodeURIComponent(hash) };
  }
  const url = readSecureUrl(payoutUrl);
  return url ? { label: "Payout transaction", hash, url } : null;
}
