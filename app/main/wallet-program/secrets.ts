/**
 * Takes the secrets that a wallet program was given out of a text that leaves the main process. The
 * longest goes first: a password may be a word of the seed, which would no longer be found without it.
 */
export function redactSecrets(
  text: string | null | undefined,
  ...secrets: (string | null | undefined)[]
): string {
  return secrets
    .map((secret) => secret ?? "")
    .filter((secret) => secret !== "")
    .sort((a, b) => b.length - a.length)
    .reduce((redacted, secret) => redacted.replaceAll(secret, "***"), text ?? "");
}
