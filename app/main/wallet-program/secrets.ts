/**
 * Removes the secrets given to a wallet program from a text that leaves the main process. The longest goes
 * first: a password may be a word of the seed phrase, which wouldn't be found any more without that word.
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
