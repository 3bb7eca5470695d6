import { STABLECOIN_SITE_URL } from "./build-settings.js";

/** The stablecoin's own bridge among the swap providers. Swaps within Zano are listed under it, too. */
export const NATIVE_PROVIDER_ID = "dazodadorozur";
export const NATIVE_PROVIDER_NAME = "DazodadOrozur";
export const NATIVE_PROVIDER_SITE = new URL(STABLECOIN_SITE_URL).host;

/** Follows every advice to contact a provider: false helpers wait where people search for its support. */
export const NO_SEED_NEEDED_TEXT = "Nobody there needs your seed phrase.";

/** Followed by the uuid of a deposit that the user signs on Ethereum, it makes the id of the deposit's order. */
export const SIGNED_DEPOSIT_PREFIX = "dep:";
