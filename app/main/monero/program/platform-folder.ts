const FOLDERS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "monero-macos",
  win32: "monero-win",
};

/** The folder of the wallet program that comes with the application, within `resources` or `build/vendor`. */
export const PLATFORM_FOLDER = FOLDERS[process.platform] ?? "monero-linux";
