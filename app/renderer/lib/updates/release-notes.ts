/** What is new in each version, in sentences for the user. */
export type ReleaseNotes = Readonly<Record<string, readonly string[]>>;

/** The newest release comes first. */
export const WHATS_NEW: ReleaseNotes = {
  "2.14.20": [
    "The application has been rebuilt from the ground up. Your Zano wallets and settings are still here.",
    "A payment whose outcome isn't known is never called failed, and you are warned before a second one.",
    "Scan an address with your camera: the button sits inside the address field.",
  ],
};
