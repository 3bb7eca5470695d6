const PPM = 1_000_000n;
/** Prices move while the user looks at them, and a fixed rate only holds once there is an order. */
const ROOM_PPM = 10_000n;

/** Whether a swap pays so much less than was shown that the user has to agree again. Amounts in the same unit. */
export function isBelowShownPayout(payout: bigint, shown: bigint): boolean {
  return payout * PPM < shown * (PPM - ROOM_PPM);
}
