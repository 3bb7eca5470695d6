// The settings to fill in before the application is built. The addresses here are from the ranges reserved for
// documentation: they are well formed and lead nowhere.

/**
 * Former addresses and ids from this file that no longer work. When you replace one after a release, add the old one
 * here: earlier versions saved the defaults as if the user had chosen them. A saved setting that has one of these
 * values follows the default again.
 */
export const RETIRED_VALUES = [
  "203.0.113.11:11211",
  "203.0.113.12:11211",
  "203.0.113.13:11211",
  "203.0.113.14:11211",
  "203.0.113.15:10500",
  "retired-node.example:11211",
];

/** Ids of the assets on the Zano network, each different from all others. */
export const ZANO_ASSET_IDS = {
  qUSD: "a1".repeat(32),
  BTCX: "b2".repeat(32),
  ETHX: "c3".repeat(32),
  BCHX: "d4".repeat(32),
  DAIX: "e5".repeat(32),
  BNBX: "f6".repeat(32),
  TONX: "a7".repeat(32),
  SOLX: "b8".repeat(32),
};

/** The operator's Zano nodes. */
export const ZANO_NODE_ADDRESSES = {
  seoul: "192.0.2.11:10500",
  mexicoCity: "192.0.2.12:10500",
  newYork: "192.0.2.10:10500",
  amsterdam: "192.0.2.13:10500",
  singapore: "192.0.2.14:10500",
  johannesburg: "192.0.2.15:10500",
};

/** The Zano node of a fresh configuration. */
export const DEFAULT_ZANO_NODE = ZANO_NODE_ADDRESSES.newYork;

/** More nodes to ask where an alias leads. */
export const ALIAS_FALLBACK_NODES = ["198.51.100.10:10500", "198.51.100.11:10500"];

/** A public Monero node, and the operator's own, which speak TLS only. */
export const MONERO_NODES = {
  public: { label: "Public node", address: "monero-node.example:18081" },
  seoul: { address: "monero-seoul.example:443" },
  frankfurt: { address: "monero-frankfurt.example:443" },
  atlanta: { address: "monero-atlanta.example:443" },
};

/** The Monero node of a fresh configuration. */
export const DEFAULT_MONERO_NODE = MONERO_NODES.public.address;

/** A public Monero block explorer. Without a slash at the end. */
export const MONERO_EXPLORER_URL = "https://monero-explorer.example";

/** Public Electrum servers behind TLS. The settings offer those of the main network by their operators' names. */
export const BITCOIN_SERVERS = {
  mainnet: [
    { host: "electrum-1.example", port: 50002, label: "Operator one" },
    { host: "electrum-2.example", port: 50002, label: "Operator two" },
    { host: "electrum-3.example", port: 50002, label: "Operator three" },
    { host: "electrum-4.example", port: 50002, label: "Operator four" },
    { host: "electrum-5.example", port: 50002, label: "Operator five" },
  ],
  testnet: [
    { host: "testnet-electrum-1.example", port: 60002 },
    { host: "testnet-electrum-2.example", port: 60002 },
  ],
  testnet4: [],
  signet: [
    { host: "signet-electrum-1.example", port: 60602 },
    { host: "signet-electrum-2.example", port: 60602 },
  ],
};

/** A public Bitcoin block explorer that recommends fees, too. Without a slash at the end. */
export const BITCOIN_EXPLORER_URL = "https://bitcoin-explorer.example";

/** Public Ethereum nodes that need no key, as JSON-RPC addresses. */
export const ETHEREUM_ENDPOINTS = {
  mainnet: [
    "https://ethereum-1.example",
    "https://ethereum-2.example",
    "https://ethereum-3.example",
    "https://ethereum-4.example",
  ],
  sepolia: ["https://sepolia-1.example", "https://sepolia-2.example", "https://sepolia-3.example"],
};

/** A public block explorer of the Ethereum main network. Without a slash at the end. */
export const ETHEREUM_EXPLORER_URL = "https://ethereum-explorer.example";

/** The site of the stablecoin, which also answers the requests to its bridge. Without a slash at the end. */
export const STABLECOIN_SITE_URL = "https://stablecoin.example";

/** The bridge's web page, which has the logos of the coins it pays out. Without a slash at the end. */
export const STABLECOIN_BRIDGE_PAGE_URL = "https://bridge.stablecoin.example";

/** Public block explorers of the networks that the bridge pays out on. Without a slash at the end. */
export const TRON_EXPLORER_URL = "https://tron-explorer.example";
export const ZCASH_EXPLORER_URL = "https://zcash-explorer.example";

/** The bridge's vault on Ethereum. It says which contracts may pay deposits into it. */
export const BRIDGE_VAULT_ADDRESS = `0x${"22".repeat(20)}`;

/** The read-only Ethereum node of the stablecoin bridge. */
export const ETHEREUM_RPC_URL = "https://ethereum-node.example";

/** The sources of the market prices, each without a slash at the end. */
export const MEXC_URL = "https://mexc.example";
export const COINGECKO_URL = "https://coingecko.example";
/** Open coin icons, as PNG files named by their symbols in lower case. Without a slash at the end. */
export const COIN_ICON_CDN_URL = "https://coin-icons.example";

/** The public Zano block explorer. */
export const ZANO_EXPLORER_URL = "https://zano-explorer.example";

/** Where Zano's web payment links are published. */
export const ZANO_PAY_HOST = "zano-pay.example";

/** Where users who have to install new versions by hand find them. */
export const PRODUCT_SITE = "zuderud-eviduv.example";

/** The base address of the operator's proxy, without a slash at the end. */
export const OPERATOR_PROXY_BASE = "https://proxy.example";

/** The swap server's own wallet: the other side of every swap inside the Zano chain. */
export const SWAP_BOT_ADDRESS =
  "ZxC1Dk4JhDK6i8totRApfb6i8totRApfb6i8totRApfb6i8totRApfb6i8totRApfb6i8totRApfb6i8totRApfb1HzwLtk8B";

/** Issued to the application by WalletConnect, for pairing with an external Ethereum wallet. */
export const WALLETCONNECT_PROJECT_ID = "00000000000000000000000000000000";
/** Carries the encrypted messages between the application and that wallet. */
export const WALLETCONNECT_RELAY_URL = "wss://relay.walletconnect.org";

/** Older versions sent it with swap orders; now it is only kept in the configuration. */
export const LEGACY_AFFILIATE_ID = "00000000";

/**
 * The Zano Companion extension. Zano's wallet program refuses every request from another origin.
 */
export const WALLET_RPC_ORIGIN = "chrome-extension://akcgnllhhhkcpmlenfpicmcpgfpindlb";
/** Where users get the extension. */
export const COMPANION_STORE_URL = "https://extension-store.example/zano-companion";

/**
 * A folder on any https server, without a slash at the end. A build that still has the placeholder doesn't
 * look for updates.
 */
export const RELEASE_FEED_URL = "https://REPLACE_WITH_GH_OWNER.example/releases";

/**
 * The public half of the Ed25519 key that signs releases, as SPKI in base64. Never replace it after the first release:
 * installed copies only accept the key that they came with, and would never take an update again.
 */
export const RELEASE_PUBLIC_KEY = "";
