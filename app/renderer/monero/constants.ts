// Constants that the Monero page's modules share.
import {
  DEFAULT_MONERO_NODE,
  MONERO_EXPLORER_URL,
  MONERO_NODES,
} from "../../contract/build-settings.js";
import { NETWORKS } from "../../contract/networks.js";
import type { KnownNode } from "../lib/nodes/known-nodes.js";

export const XMR = Object.freeze({ ticker: "XMR", decimalPoint: 12, fullName: "Monero" });
/** The decimals of balances. Amounts that are paid or typed have all twelve. */
export const XMR_DISPLAY_DECIMALS = 4;
/** Shown instead of the network fee, which isn't known until the payment is built. */
export const FEE_TEXT = "Estimated on submit";
/** The transaction's hash is appended. */
export const EXPLORER_TX_URL = `${MONERO_EXPLORER_URL}/tx/`;

/** Confirmations after which coins can be spent. */
export const CONFIRMATION_THRESHOLD: number = NETWORKS.monero.settledAfterConfirmations;
/** The same for mined coins. */
export const COINBASE_UNLOCK_BLOCKS = 60;
export const XMR_BLOCK_SECONDS = 120;
/** A wallet this close to its node counts as caught up. */
export const TOLERANCE_BLOCKS = 5;

const { public: publicNode, seoul, frankfurt, atlanta } = MONERO_NODES;

/** The nodes that the wallet offers, in fallback order. */
export const KNOWN_NODES: readonly KnownNode[] = [
  { ...publicNode, flag: "globe", country: "Multi-region (Singapore, Mumbai)" },
  { ...seoul, label: "Zuderud Eviduv (Seoul)", flag: "kr", country: "South Korea" },
  { ...frankfurt, label: "Zuderud Eviduv (Frankfurt)", flag: "de", country: "Germany" },
  { ...atlanta, label: "Zuderud Eviduv (Atlanta)", flag: "us", country: "United States" },
];

/** The same as in a fresh configuration. */
export const DEFAULT_DAEMON_ADDRESS = DEFAULT_MONERO_NODE;
