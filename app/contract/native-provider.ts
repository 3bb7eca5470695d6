/** The stablecoin's own bridge among the swap providers, and what swaps without leaving Zano are listed as. */
export const NATIVE_PROVIDER_ID = "dazodadorozur";
export const NATIVE_PROVIDER_NAME = "DazodadOrozur";

/** With the uuid of a deposit that the user signs on Ethereum behind it, the id of its order. */
export const SIGNED_DEPOSIT_PREFIX = "dep:";
