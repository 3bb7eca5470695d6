// Constants that the Zano page's modules share.
import {
  DEFAULT_ZANO_NODE,
  ZANO_EXPLORER_URL,
  ZANO_NODE_ADDRESSES,
} from "../../contract/build-settings.js";
import { NETWORKS } from "../../contract/networks.js";
import type { KnownNode } from "../lib/nodes/known-nodes.js";

/** The fee of every transfer, whatever asset it moves: 0.01 ZANO. */
export const FEE_ATOMIC = 10n ** 10n;
/** The ring size. */
export const MIXIN = 15;
/** The transaction's hash is appended. */
export const EXPLORER_TX_URL = `${ZANO_EXPLORER_URL}/transaction/`;

const { seoul, mexicoCity, newYork, amsterdam, singapore, johannesburg } = ZANO_NODE_ADDRESSES;

/** The nodes that the wallet offers, in fallback order. */
export const KNOWN_NODES: readonly KnownNode[] = [
  { label: "Zuderud Eviduv (Seoul)", address: seoul, flag: "kr", country: "South Korea" },
  { label: "Zuderud Eviduv (Mexico City)", address: mexicoCity, flag: "mx", country: "Mexico" },
  { label: "Zuderud Eviduv (New York)", address: newYork, flag: "us", country: "United States" },
  { label: "Zuderud Eviduv (Amsterdam)", address: amsterdam, flag: "nl", country: "Netherlands" },
  { label: "Zuderud Eviduv (Singapore)", address: singapore, flag: "sg", country: "Singapore" },
  {
    label: "Zuderud Eviduv (Johannesburg)",
    address: johannesburg,
    flag: "za",
    country: "South Africa",
  },
];

// The same as in a fresh configuration.
export const DEFAULT_DAEMON_ADDRESS = DEFAULT_ZANO_NODE;
export const DEFAULT_RPC_BIND_IP = "127.0.0.1";
export const DEFAULT_RPC_BIND_PORT = 12233;

/** The decimals of ZANO in the balance screens. Nothing else is rounded. */
export const ZANO_DISPLAY_DECIMALS = 4;
export const HISTORY_PAGE_SIZE = 10;
/** Confirmations after which a transfer's outputs can be spent. */
export const CONFIRMATION_THRESHOLD = NETWORKS.zano.settledAfterConfirmations;
export const ZANO_BLOCK_SECONDS = 60;
export const PRICE_REFRESH_MS = 60_000;

/** For an alias and for deposit addresses: a new wallet can't take them over. */
export const KEEP_WORDS_TEXT =
  "This stays with this wallet: keep its words as long as anybody pays you there.";
