// What whoever builds the application fills in for the pages. The main process has such a file of its
// own; what both name must agree. The addresses here are well formed and reach nobody.

// Ids of the assets on the Zano network, each different from all others.
export const QUSD_ASSET_ID = "a1".repeat(32);
export const BTCX_ASSET_ID = "b2".repeat(32);
export const ETHX_ASSET_ID = "c3".repeat(32);
export const BCHX_ASSET_ID = "d4".repeat(32);
export const DAIX_ASSET_ID = "e5".repeat(32);
export const BNBX_ASSET_ID = "f6".repeat(32);
export const TONX_ASSET_ID = "a7".repeat(32);
export const SOLX_ASSET_ID = "b8".repeat(32);

/** The operator's Zano nodes. The one in New York is the node of a fresh configuration. */
export const ZANO_NODE_ADDRESSES = {
  seoul: "192.0.2.11:10500",
  mexicoCity: "192.0.2.12:10500",
  newYork: "192.0.2.10:10500",
  amsterdam: "192.0.2.13:10500",
  singapore: "192.0.2.14:10500",
  johannesburg: "192.0.2.15:10500",
};

/** The public Zano block explorer, without a slash at the end. */
export const ZANO_EXPLORER_URL = "https://zano-explorer.example";

/** Where Zano's web payment links are published. */
export const ZANO_PAY_HOST = "zano-pay.example";

/** Where a user finds new versions who has to install them by hand. */
export const PRODUCT_SITE = "zuderud-eviduv.example";
