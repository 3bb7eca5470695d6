/** The stablecoin's own bridge among the swap providers. Swaps within Zano are listed under it, too. */
export const NATIVE_PROVIDER_ID = "dazodadorozur";
export const NATIVE_PROVIDER_NAME = "DazodadOrozur";

/** Followed by the uuid of a deposit that the user signs on Ethereum, it makes the id of the deposit's order. */
export const SIGNED_DEPOSIT_PREFIX = "dep:";
