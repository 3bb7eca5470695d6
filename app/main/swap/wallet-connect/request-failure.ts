/**
 * The codes with which a wallet says that it did not do what it was asked: the user's refusal, no
 * permission, and no such method (EIP-1193), and the user's refusals of WalletConnect itself.
 */
const REFUSALS = [4001, 4100, 4200, 5000, 5001, 5002];

/** Everything but a clear refusal leaves open whether the wallet did it. */
export function readFailure(error: unknown): { isRefusal: boolean; message: string } {
  const { code, message } = Object(error) as { code?: unknown; message?: unknown };
  return {
    // Expiry and a broken line come as errors, a wallet's answer as a plain record.
    isRefusal: !(error instanceof Error) && REFUSALS.includes(Number(code)),
    message: typeof message === "string" ? message : "",
  };
}
