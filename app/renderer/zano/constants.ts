// What the Zano page and everything that serves it agree on.
import {
  BCHX_ASSET_ID,
  BTCX_ASSET_ID,
  ETHX_ASSET_ID,
  QUSD_ASSET_ID,
  ZANO_EXPLORER_URL,
  ZANO_NODE_ADDRESSES,
} from "../lib/build-settings.js";
import type { NodeFlag } from "../lib/node-flags.js";

export {
  BCHX_ASSET_ID,
  BNBX_ASSET_ID,
  BTCX_ASSET_ID,
  DAIX_ASSET_ID,
  ETHX_ASSET_ID,
  QUSD_ASSET_ID,
  SOLX_ASSET_ID,
  TONX_ASSET_ID,
} from "../lib/build-settings.js";

export const ZANO_ASSET_ID = "d6329b5b1f7c0805b5c345f4957554002a2f557845f64d7645dae0e051a6498a";

export interface AssetDescription {
  ticker: string;
  decimalPoint: number;
  fullName: string;
}

/**
 * The assets that the pickers always offer, by id. Their decimals hold even against what a node reports:
 * the bridge scales ETH down to six.
 */
export const KNOWN_ASSETS: Readonly<Record<string, Readonly<AssetDescription>>> = {
  [ZANO_ASSET_ID]: { ticker: "ZANO", decimalPoint: 12, fullName: "Zano" },
  [QUSD_ASSET_ID]: { ticker: "qUSD", decimalPoint: 4, fullName: "Q Dollar" },
  [BTCX_ASSET_ID]: { ticker: "BTCX", decimalPoint: 8, fullName: "Wrapped Bitcoin" },
  [ETHX_ASSET_ID]: { ticker: "ETHX", decimalPoint: 6, fullName: "Wrapped Ethereum" },
  [BCHX_ASSET_ID]: { ticker: "BCHX", decimalPoint: 8, fullName: "Wrapped Bitcoin Cash" },
};

// Packaged, so that the wallet's own screens fetch no picture. Relative to the Zano page.
export const QUSD_LOGO_URL = "./assets/qusd.svg";
export const ZANO_LOGO_URL = "./assets/zano-logo.svg";
/** White, for places that paint a ground of their own. */
export const ZANO_GLYPH_URL = "./assets/zano-icon-white.svg";
export const BTCX_LOGO_URL = "./assets/btc.svg";
export const ETHX_LOGO_URL = "./assets/eth.svg";
export const BCHX_LOGO_URL = "./assets/bch.svg";
export const DAIX_LOGO_URL = "./assets/zavar/dai.png";
export const BNBX_LOGO_URL = "./assets/zavar/bnb.png";
export const TONX_LOGO_URL = "./assets/ton.svg";
export const SOLX_LOGO_URL = "./assets/sol.svg";

/** In one ZANO. */
export const ATOMIC_UNITS = 10n ** 12n;
/** Of every transfer, whatever asset it moves: 0.01 ZANO. */
export const FEE_ATOMIC = 10n ** 10n;
/** The ring size. */
export const MIXIN = 15;
/** A transaction's hash goes behind it. */
export const EXPLORER_TX_URL = `${ZANO_EXPLORER_URL}/transaction/`;

export interface KnownNode extends Required<NodeFlag> {
  label: string;
  /** Host and port. */
  address: string;
}

const { seoul, mexicoCity, newYork, amsterdam, singapore, johannesburg } = ZANO_NODE_ADDRESSES;

/** The nodes that the wallet offers, in the order in which it falls back from one to the next. */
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
export const DEFAULT_DAEMON_ADDRESS = newYork;
export const DEFAULT_RPC_BIND_IP = "127.0.0.1";
export const DEFAULT_RPC_BIND_PORT = 12233;

/** Of ZANO in the balance screens; nothing else is rounded. */
export const ZANO_DISPLAY_DECIMALS = 4;
export const HISTORY_PAGE_SIZE = 10;
/** The outputs of a transfer can be spent from here on. */
export const CONFIRMATION_THRESHOLD = 10;
export const ZANO_BLOCK_SECONDS = 60;
export const AUTO_REFRESH_MS = 15_000;
export const PRICE_REFRESH_MS = 60_000;
