// Parses a scanned code or pasted text: a plain address or Zano alias, or a payment code in one of
// several chains' formats. It never throws: the address is empty if the text names no destination.
import { ZANO_PAY_HOST } from "../../../contract/build-settings.js";
import { CHAINS } from "../../../contract/networks.js";
import { parseEthereumUri } from "./ethereum-uri.js";
import { joinAddress } from "./join-address.js";
import { makeRequest, type ParsedPaymentRequest, type PaymentCoin } from "./record.js";
import { getValue, hasParameter, readQuery, splitAt, stripAuthority } from "./uri-text.js";
import { parseZcashUri } from "./zcash-uri.js";

export { checkScanForField, describeForeignAddress, networkName } from "./field-check.js";
export type { PaymentReading, ScanTarget } from "./field-check.js";
export type { ParsedPaymentRequest };

const SEND_ACTION = "send";
const MEMO_PARAMS = ["memo", "dt", "tag", "text"];

/** BIP21: a payer that doesn't understand such a parameter must not pay. */
const REQUIREMENT = /^req-/i;
/** Without one of these, the recipient can't tell whose payment it is. */
const PAYMENT_ID = /^(tx_)?payment_id=./;
const COMMENT = /^comment=./;

const SCHEME = /^[a-z][a-z0-9+.-]*$/i;
/** The parts of a code between its marks. One of them is the address. */
const PARTS = /[^/?@&=]+/g;
const ZANO_ASSET = /^[0-9a-f]{64}$/i;
const UPPER_CASE_BECH32 = /^(BC1|TB1)[^a-z]*$/;
const CASHADDR_PAYLOAD = /^[qpzr][ac-hj-np-z02-9]+$/;

type Reader = (rest: string) => ParsedPaymentRequest;

/** The schemes whose codes have a format of their own, or identify their chain. */
const READERS = new Map<string, Reader>([
  ...CHAINS.map((chain) => [chain, (rest: string) => parseSchemeUri(rest, chain)] as const),
  ["ethereum", parseEthereumUri],
  ["zcash", parseZcashUri],
  ["tron", (rest) => parseSchemeUri(rest, "tron")],
  ["bitcoincash", (rest) => parseSchemeUri(rest, "bitcoinCash")],
  ["ton", parseTonUri],
  // The topic of a WalletConnect code must not pass for an address.
  ["wc", () => makeRequest({ problem: "walletConnect" })],
]);

export function parsePaymentRequest(raw: string): ParsedPaymentRequest {
  const text = raw.trim();
  const [prefix, rest] = splitAt(text, ":");
  if (prefix === text || !SCHEME.test(prefix)) return makeRequest({ address: joinAddress(text) });

  const scheme = prefix.toLowerCase();
  if (scheme === "http" || scheme === "https") return { ...parseWebLink(text), scheme };
  const read = READERS.get(scheme) ?? ((unknown) => parseSchemeUri(unknown, null));
  // The readers check the same address that gets paid.
  const joined = rest.replace(PARTS, (part) => joinAddress(part));
  return { ...read(joined), scheme };
}

function parseWebLink(link: string): ParsedPaymentRequest {
  if (!URL.canParse(link)) return makeRequest();
  const { hostname, search } = new URL(link);
  // Only this host certainly means Zano; guessing for others could refuse a valid link.
  const isZano = hostname === ZANO_PAY_HOST || hostname.endsWith(`.${ZANO_PAY_HOST}`);
  const request = fromParts("", search.slice(1), isZano ? "zano" : null);
  return request.address || request.problem ? request : makeRequest();
}

function fromParts(head: string, query: string, coin: PaymentCoin | null): ParsedPaymentRequest {
  if ((coin === "bitcoin" || coin === "bitcoinCash") && hasParameter(query, REQUIREMENT)) {
    return makeRequest({ coin, problem: "unsupportedRequirement" });
  }
  if ((coin === "monero" || coin === "zano") && hasParameter(query, PAYMENT_ID)) {
    return makeRequest({ coin, problem: "paymentId" });
  }
  const parameters = readQuery(query);
  // A broken escape hides every parameter.
  if (coin === "zano" && !parameters.size && hasParameter(query, COMMENT)) {
    return makeRequest({ coin, problem: "malformed" });
  }
  const get = (name: string) => getValue(parameters, name);

  const action = get("action")?.toLowerCase() ?? null;
  if (action && action !== SEND_ACTION) return makeRequest({ coin, action });

  const asset = get("asset");
  const assetId =
    coin === null || coin === "zano"
      ? ([get("asset_id"), asset].find((id) => id && ZANO_ASSET.test(id)) ?? null)
      : null;
  const path = head.trim();
  const named = get("address") ?? get("to");
  // BIP21 has no parameter for the address, so other wallets would pay the one in the path.
  const address = coin === "bitcoin" ? path || named : named || path;
  return makeRequest({
    address: normalizeAddress(address ?? "", coin),
    amount: get("amount") ?? get("tx_amount"),
    assetId: assetId?.toLowerCase() ?? null,
    assetTicker: assetId ? null : asset,
    coin,
    action,
    memo: readMemo(coin, get),
  });
}

function readMemo(coin: PaymentCoin | null, get: (name: string) => string | null): string | null {
  if (coin === "zano") return get("comment");
  return coin === null || coin === "ton" ? (MEMO_PARAMS.map(get).find(Boolean) ?? null) : null;
}

/** QR codes may hold case-insensitive addresses in upper case; the network wants lower case. */
function normalizeAddress(address: string, coin: PaymentCoin | null): string {
  if (coin === "bitcoin" && UPPER_CASE_BECH32.test(address)) return address.toLowerCase();
  if (coin !== "bitcoinCash") return address;
  const payload = address === address.toUpperCase() ? address.toLowerCase() : address;
  return CASHADDR_PAYLOAD.test(payload) ? `bitcoincash:${payload}` : address;
}

function parseSchemeUri(rest: string, coin: PaymentCoin | null): ParsedPaymentRequest {
  const text = stripAuthority(rest);
  // Some codes put their parameters right after the scheme. Addresses never contain "=".
  if (!text.includes("?") && text.includes("=")) return fromParts("", text, coin);
  return fromParts(...splitAt(text, "?"), coin);
}

/** In TON's transfer links, the amount is in nanotons. */
function parseTonUri(rest: string): ParsedPaymentRequest {
  const request = parseSchemeUri(stripAuthority(rest).replace(/^transfer\//i, ""), "ton");
  return { ...request, amount: null, atomicAmount: request.amount };
}
