const AMOUNT_AT = 2 + 8 + 64;

/** What a phone's wallet signs if its user types another spending cap than the one that an approval asks for. */
export function capApproval(data: string, amount: bigint): string {
  return data.slice(0, AMOUNT_AT) + amount.toString(16).padStart(64, "0");
}
