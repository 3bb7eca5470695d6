// Texts that the rows of all histories share.
const SIGNS = { in: "+", out: "−" };

/** Adds a sign to an amount that came into the wallet or left it. */
export function signAmount(direction: keyof typeof SIGNS, amount: string): string {
  return SIGNS[direction] + amount;
}

/** Describes how far a payment has settled. It is final after `threshold` confirmations. */
export function describeConfirmations(
  confirmations: number,
  threshold: number,
): { status: string; tone?: "warning" } {
  if (confirmations <= 0) return { status: "Pending", tone: "warning" };
  if (confirmations >= threshold) return { status: "Confirmed" };
  return { status: `${confirmations}/${threshold} conf` };
}
