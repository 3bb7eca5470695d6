// The error codes of the wallet program.

/** Something unforeseen, such as a block that the program can't read. */
export const FAILURE_CODE = -1;
/** Comes without a message: the program needs its node for the answer, and can't reach it. */
export const NODE_AWAY_CODE = 0;
/** No wallet is open. */
export const NO_WALLET_CODE = -13;
/** The wallet lacks its spend key. */
export const VIEW_ONLY_CODE = -29;
/** The connection to the node broke while the program was reading the chain, or is still broken. */
export const NO_CONNECTION_CODE = -38;
