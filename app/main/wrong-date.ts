const DATE_FAULTS = ["CERT_NOT_YET_VALID", "CERT_HAS_EXPIRED"];

/**
 * Takes one error for each server that was tried. Returns "" unless a wrong date on this computer explains why none of
 * them can be reached.
 */
export function describeWrongDate(errors: readonly unknown[]): string {
  const codes = errors.map(readCode);
  if (!codes.every((code) => DATE_FAULTS.includes(code))) return "";
  // A single server may have an expired certificate, but hardly one from the future.
  if (codes.length < 2 && codes[0] !== "CERT_NOT_YET_VALID") return "";
  const today = new Date().toLocaleDateString("en-US", { dateStyle: "long" });
  return `This computer's date seems wrong: it says ${today}. Please correct it.`;
}

/** The error of a failed `fetch` has the socket's own error as its cause. */
function readCode(error: unknown): string {
  const { code, cause } = Object(error) as { code?: unknown; cause?: unknown };
  return String(code ?? (Object(cause) as { code?: unknown }).code);
}
