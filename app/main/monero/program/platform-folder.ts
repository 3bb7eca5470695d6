const FOLDERS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "monero-macos",
  win32: "monero-win",
};

/** Holds the wallet program that comes with the application, below `resources` or `build/vendor`. */
export const PLATFORM_FOLDER = FOLDERS[process.platform] ?? "monero-linux";
