// Passwords and passphrases, as people type and paste them. A blank at either end isn't seen among the dots, and
// keyboards and systems write the same letter, such as an accented one, in different ways.

/**
 * The password of a wallet file that has none, which other programs make. Nobody can type this character, while an
 * empty text stands for a locked wallet.
 */
export const NO_PASSWORD = "\0";

/** White space, and characters without any width that copied text may contain. */
const BLANKS = String.raw`[\p{White_Space}\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u206f\ufeff]+`;
const AT_START = new RegExp(`^${BLANKS}`, "u");
const AT_END = new RegExp(`${BLANKS}$`, "u");
const ONLY_SPACES = /^\p{White_Space}*$/u;

/** Each try derives a key or starts a wallet program, and a wrong password goes through all of them. */
const MAX_FORMS = 4;

/**
 * The passwords to try for what was typed, which comes first, since an old password may have a blank at its end.
 * There is only one unless the text has blanks at its ends or letters that can be written differently.
 */
export function listPasswordForms(typed: string): string[] {
  const text = removeOuterBlanks(typed);
  const forms = ["NFC", "NFD", "NFKC", "NFKD"].map((form) => text.normalize(form));
  const others = [text, ...forms].filter(Boolean);
  return [...new Set([typed, ...others])].slice(0, MAX_FORMS);
}

export function removeOuterBlanks(text: string): string {
  return text.replace(AT_START, "").replace(AT_END, "");
}

/** Returns which end of the text has a blank, such as "ends with a space", or "". */
export function describeOuterBlanks(text: string): string {
  const start = AT_START.exec(text)?.[0] ?? "";
  const end = AT_END.exec(text)?.[0] ?? "";
  const ends = [start && "begins", end && "ends"].filter(Boolean).join(" and ");
  const blank = ONLY_SPACES.test(start + end) ? "a space" : "an invisible character";
  return ends && `${ends} with ${blank}`;
}

/** Returns why a new password or passphrase can't be used, or "". `name` begins the sentence. */
export function findBlankProblem(name: string, text: string): string {
  const blanks = describeOuterBlanks(text);
  return blanks && `${name} ${blanks}. Remove it: later, you wouldn't know that it is there.`;
}
