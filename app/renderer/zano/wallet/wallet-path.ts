// Shortens a wallet file's path for display.

const HOME_FOLDERS: [RegExp, shown: string][] = [
  [/^\/(?:Users|home)\/[^/]+(?=\/)/, "~"],
  [/^[a-z]:\\Users\\[^\\]+\\AppData\\Roaming(?=\\)/i, "%APPDATA%"],
];

export function compactWalletPath(walletFile: string): string {
  return HOME_FOLDERS.reduce(
    (text, [folder, shown]) => text.replace(folder, shown),
    walletFile.trim(),
  );
}
