// Checks whether a payment request can fill a particular address field.
import { type Chain, CHAINS, isChain, NETWORKS } from "../../../contract/networks.js";
import { EVM_ADDRESS } from "./ethereum-uri.js";
import { describeOtherChain, EVM_NETWORKS } from "./evm-chains.js";
import type { ParsedPaymentRequest, PaymentCoin, PaymentProblem } from "./record.js";

/** What a code asks for beyond its recipient: why the form refuses that, or how to fill it in. */
export type PaymentReading = { error: string } | { error?: undefined; fill: () => void };

/** Provided by the field's page, which creates it again for each code, because a swap's network can change. */
export interface ScanTarget {
  /** The network's code, in upper or lower case. Without it, addresses of every chain are accepted. */
  network?: string;
  /** The id of the chain that an Ethereum wallet pays on. */
  chainId?: number;
  /** Swaps pay out to their field, so its address must also match the network's format. */
  kind?: "swap" | "send";
  /** The field for a payout's memo or destination tag. */
  memoInput?: HTMLInputElement | null;
  /** Set if the form around the field also accepts the amount and asset. */
  readPayment?: (request: ParsedPaymentRequest) => PaymentReading;
  /** Shows beside the field why a pasted or typed code was refused. The scanner has its own line for that. */
  refuse?: (reason: string) => void;
}

export type ScanVerdict =
  | { address: string; memo: string | null; error?: undefined }
  | { /** The message for the user. */ error: string };

const NETWORK_NAMES = new Map<string, string>([
  ...CHAINS.map((chain) => [NETWORKS[chain].ticker, NETWORKS[chain].name] as const),
  ["BCH", "Bitcoin Cash"],
  ["BSC", "BNB Smart Chain"],
  ["MATIC", "Polygon"],
  ["AVAXC", "Avalanche C-Chain"],
  ["ZEC", "Zcash"],
  ["TRX", "TRON"],
  ["TON", "TON"],
  ["LTC", "Litecoin"],
  ["DOGE", "Dogecoin"],
  ["DASH", "Dash"],
  ["SOL", "Solana"],
  ["XRP", "XRP Ledger"],
  ["ATOM", "Cosmos"],
  ["ADA", "Cardano"],
  ["DOT", "Polkadot"],
  ["NEAR", "NEAR"],
]);

const COIN_NETWORKS: Readonly<Record<Exclude<PaymentCoin, Chain>, string>> = {
  zcash: "ZEC",
  tron: "TRX",
  bitcoinCash: "BCH",
  ton: "TON",
};

/** The networks of codes whose scheme has no reader. */
const SCHEME_NETWORKS = new Map([
  ["litecoin", "LTC"],
  ["dogecoin", "DOGE"],
  ["dash", "DASH"],
  ["solana", "SOL"],
  ["xrpl", "XRP"],
  ["ripple", "XRP"],
  ["cosmos", "ATOM"],
  ["cardano", "ADA"],
  ["polkadot", "DOT"],
  ["near", "NEAR"],
]);

/** Only mainnet addresses, because swaps only pay out there. */
const ADDRESS_PATTERNS = new Map([
  [
    "ZANO",
    /^((Zx|aZ|iZ|aiZ)[1-9A-HJ-NP-Za-km-z]{88,}|gwZ[1-9A-HJ-NP-Za-km-z]{54}|gwiZ[1-9A-HJ-NP-Za-km-z]{64})$/,
  ],
  ["XMR", /^([48][0-9AB][1-9A-HJ-NP-Za-km-z]{93}|4[1-9A-HJ-NP-Za-km-z]{105})$/],
  ["BTC", /^(bc1[a-z0-9]{8,87}|[13][1-9A-HJ-NP-Za-km-z]{25,39})$/i],
  ["BCH", /^(bitcoincash:)?[qpzr]([ac-hj-np-z02-9]{41}|[ac-hj-np-z02-9]{60})$/i],
  ["TRX", /^T[1-9A-HJ-NP-Za-km-z]{33}$/],
  ["ZEC", /^(t[13][1-9A-HJ-NP-Za-km-z]{33}|zs1[a-z0-9]{75}|u1[a-z0-9]{50,}|tex1[a-z0-9]{38,})$/],
  ...EVM_NETWORKS.map((network) => [network, EVM_ADDRESS] as const),
]);

/**
 * Every valid address is printable ASCII without these characters. Hostile codes contain markup, paths, or
 * characters that are invisible or look like others.
 */
const USABLE_ADDRESS = /^(?!.*[/?#<>"'`\\])[\x21-\x7E]{1,512}$/;

const MALFORMED = "This payment request is malformed. Ask the recipient for a new one.";
const PROBLEM_MESSAGES: Readonly<Record<PaymentProblem, string>> = {
  multipleRecipients:
    "This request pays several recipients at once. Zuderud Eviduv sends to one recipient per transaction.",
  unsupportedRequirement:
    "This request needs a feature this wallet doesn't support, so it can't be used here.",
  paymentId:
    "This request has a separate payment ID, which this wallet can't send. Ask the recipient for an integrated address, which contains it.",
  memoNotAllowed:
    "This request attaches a memo to a transparent address, which can't carry one. Ask the recipient for a shielded address.",
  invalidMemo: MALFORMED,
  invalidAmount: MALFORMED,
  malformed: MALFORMED,
  walletConnect: "This is a WalletConnect code for connecting a dApp, not an address.",
};

/** The network's name as users know it. */
export function networkName(network: string): string | null {
  return NETWORK_NAMES.get(network.toUpperCase()) ?? null;
}

export function checkScanForField(
  request: ParsedPaymentRequest,
  target: ScanTarget = {},
): ScanVerdict {
  const { network = "", kind } = target;
  const { address, memo, problem } = request;
  if (problem) return { error: PROBLEM_MESSAGES[problem] };
  if (!address) return { error: "That code isn't an address or a payment request." };

  // For networks that aren't listed here, the swap's provider checks the address: a guess could block a valid one.
  const needed = network.toUpperCase();
  const neededName = networkName(needed);
  const requested = requestedNetwork(request);
  if (neededName && requested && !shareAddresses(needed, requested)) {
    return {
      error: `This code is for ${networkName(requested)}, but this field needs ${withArticle(neededName)} address.`,
    };
  }
  const otherChain = request.coin === "ethereum" && describeOtherChain(request.chainId, target);
  if (otherChain) return { error: otherChain };
  if (!USABLE_ADDRESS.test(address)) {
    return { error: "That code doesn't hold a usable address." };
  }
  const pattern = kind === "swap" && ADDRESS_PATTERNS.get(needed);
  if (neededName && pattern && !pattern.test(address)) {
    return { error: `That doesn't look like ${withArticle(neededName)} address.` };
  }
  return { address, memo };
}

/** Explains which other network a typed address belongs to. Returns "" if that isn't certain. */
export function describeForeignAddress(request: ParsedPaymentRequest, network: string): string {
  const { address } = request;
  const fitting = [...ADDRESS_PATTERNS].find(([, pattern]) => pattern.test(address));
  const found = requestedNetwork(request) ?? fitting?.[0];
  if (!found || shareAddresses(network, found)) return "";
  const name = EVM_NETWORKS.includes(found) ? "Ethereum or a network like it" : networkName(found);
  return `This address is for ${name}, but this field needs ${withArticle(networkName(network)!)} address.`;
}

function requestedNetwork({ coin, scheme }: ParsedPaymentRequest): string | undefined {
  if (!coin) return SCHEME_NETWORKS.get(scheme ?? "");
  return isChain(coin) ? NETWORKS[coin].ticker : COIN_NETWORKS[coin];
}

function shareAddresses(one: string, other: string): boolean {
  return one === other || (EVM_NETWORKS.includes(one) && EVM_NETWORKS.includes(other));
}

function withArticle(name: string): string {
  return `${/^[aeioux]/i.test(name) ? "an" : "a"} ${name}`;
}
