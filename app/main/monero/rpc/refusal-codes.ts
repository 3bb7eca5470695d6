// The numbers that the wallet program gives its refusals.

/** Of an error without words: it would need its node for the answer. */
export const NODE_AWAY_CODE = 0;
/** No wallet is open. */
export const NO_WALLET_CODE = -13;
/** The wallet lacks its spend key. */
export const VIEW_ONLY_CODE = -29;
/** The way to its node broke while it read the chain, or is broken still. */
export const NO_CONNECTION_CODE = -38;
