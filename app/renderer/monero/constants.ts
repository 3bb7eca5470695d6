// What the Monero page and everything that serves it agree on.
import {
  DEFAULT_MONERO_NODE,
  MONERO_EXPLORER_URL,
  MONERO_NODES,
} from "../../contract/build-settings.js";
import { NETWORKS } from "../../contract/networks.js";
import type { KnownNode } from "../lib/nodes/known-nodes.js";

/** In one XMR. */
export const ATOMIC_UNITS = 10n ** 12n;
export const XMR = Object.freeze({ ticker: "XMR", decimalPoint: 12, fullName: "Monero" });
/** Of balances; whatever is paid or typed has all twelve. */
export const XMR_DISPLAY_DECIMALS = 4;
/** Stands for the network fee: only a payment that is built tells its own. */
export const FEE_TEXT = "Estimated on submit";
/** A transaction's hash goes behind it. */
export const EXPLORER_TX_URL = `${MONERO_EXPLORER_URL}/tx/`;

/** Coins can be spent from here on. */
export const CONFIRMATION_THRESHOLD: number = NETWORKS.monero.settledAfterConfirmations;
/** The same for mined coins. */
export const COINBASE_UNLOCK_BLOCKS = 60;
export const XMR_BLOCK_SECONDS = 120;
/** So close to its node a wallet counts as caught up. */
export const TOLERANCE_BLOCKS = 5;
/** What Max leaves behind, since the fee is known only once the payment is built: 0.001 XMR. */
export const MAX_SEND_FEE_RESERVE_ATOMIC = ATOMIC_UNITS / 1000n;

const { public: publicNode, seoul, frankfurt, atlanta } = MONERO_NODES;

/** The nodes that the wallet offers, in the order in which it falls back from one to the next. */
export const KNOWN_NODES: readonly KnownNode[] = [
  { ...publicNode, flag: "globe", country: "Multi-region (Singapore, Mumbai)" },
  { ...seoul, label: "Zuderud Eviduv (Seoul)", flag: "kr", country: "South Korea" },
  { ...frankfurt, label: "Zuderud Eviduv (Frankfurt)", flag: "de", country: "Germany" },
  { ...atlanta, label: "Zuderud Eviduv (Atlanta)", flag: "us", country: "United States" },
];

/** The same as in a fresh configuration. */
export const DEFAULT_DAEMON_ADDRESS = DEFAULT_MONERO_NODE;
