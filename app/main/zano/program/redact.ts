import { redactSecrets } from "../../wallet-program/secrets.js";

/** Pages recognise a wrong password by these words, and a password may be part of them. */
const VERDICT =
  /(\[ZANO_WRONG_PASSWORD\]|exited before RPC became ready \(exit 1\)|\binvalid password\b)/;

/** Takes the secrets out of the program's output, but keeps the words that report a wrong password. */
export function redactWalletOutput(text: string, ...secrets: (string | undefined)[]): string {
  const hide = (part: string) => redactSecrets(part, ...secrets);
  if (secrets.some((secret) => VERDICT.test(secret ?? ""))) return hide(text);
  const parts = text.split(VERDICT);
  return parts.map((part) => (VERDICT.test(part) ? part : hide(part))).join("");
}
