// Page storage for what a page can do without: where it can't be read or written, the page behaves as
// if nothing had been stored, and a power failure takes the last minute's writes along. What must not be
// lost goes through `kept-items.ts`.

/** The stored text, or "" when there is none. */
export function readItem(key: string): string {
  try {
    return localStorage.getItem(key) ?? "";
  } catch {
    return "";
  }
}

/** Answers whether the text was stored. */
export function writeItem(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** Reads a text that only one reader may have. */
export function takeItem(key: string): string {
  try {
    const value = localStorage.getItem(key) ?? "";
    localStorage.removeItem(key);
    return value;
  } catch {
    return "";
  }
}
