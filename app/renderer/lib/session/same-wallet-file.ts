/** On Windows, the only system with drives, letter case makes no difference. */
export function isSameWalletFile(one: string, other: string): boolean {
  const [first, second] = [one, other].map((path) => {
    const unified = path.trim().replaceAll("\\", "/");
    return /^([a-z]:|\/\/)/i.test(unified) ? unified.toLowerCase() : unified;
  });
  return first === second;
}
