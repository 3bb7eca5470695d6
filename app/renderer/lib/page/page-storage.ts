// Page storage for data that a page can do without: when it can't be read or written, the page behaves as
// if nothing had been stored, and a power failure can lose the last minute's writes. Data that must not
// be lost goes through `kept-items.ts`.

/** The stored text, or "" when there is none. */
export function readItem(key: string): string {
  try {
    return localStorage.getItem(key) ?? "";
  } catch {
    return "";
  }
}

/** Returns whether the text was stored. */
export function writeItem(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** Reads and removes a text, so that only one reader gets it. */
export function takeItem(key: string): string {
  try {
    const value = localStorage.getItem(key) ?? "";
    localStorage.removeItem(key);
    return value;
  } catch {
    return "";
  }
}
