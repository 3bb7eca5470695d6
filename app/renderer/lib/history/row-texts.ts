// What the rows of every history say in the same way.
const SIGNS = { in: "+", out: "−" };

/** The amount of what came into the wallet, or left it. */
export function signAmount(direction: keyof typeof SIGNS, amount: string): string {
  return SIGNS[direction] + amount;
}

/** How far a payment has settled that counts as final from `threshold` confirmations on. */
export function describeConfirmations(
  confirmations: number,
  threshold: number,
): { status: string; tone?: "warning" } {
  if (confirmations <= 0) return { status: "Pending", tone: "warning" };
  if (confirmations >= threshold) return { status: "Confirmed" };
  return { status: `${confirmations}/${threshold} conf` };
}
