/** Ignores letter case in Windows paths, which are recognised by their drive or network share. */
export function walletFileIdentity(walletFile: string): string {
  const unified = walletFile.trim().replaceAll("\\", "/");
  return /^([a-z]:|\/\/)/i.test(unified) ? unified.toLowerCase() : unified;
}
