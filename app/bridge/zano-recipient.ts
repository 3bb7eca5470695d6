// The two ways to name a Zano recipient for good, as the pages and the main process test them.

/** Begins with Zx; an integrated address belongs to one payment and not to a recipient. */
export const STANDARD_ZANO_ADDRESS_RE = /^Zx[1-9A-HJ-NP-Za-km-z]{90,120}$/;

/** Without the at sign that people write in front. */
export const ZANO_ALIAS_RE = /^[a-z0-9.-]{1,25}$/;
