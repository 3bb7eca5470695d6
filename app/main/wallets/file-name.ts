// The rules for names that become file names. They are the same on every system, so that the file can be moved
// to another one.

export const MAX_CHARACTERS = 100;
/** Linux allows 255 for a file name, and the files beside a wallet add up to 55 to the wallet's name. */
const MAX_BYTES = 200;

const RULES: readonly [broken: (name: string) => boolean, reason: string][] = [
  [(name) => !name, "is empty"],
  [(name) => name.length > MAX_CHARACTERS, `is too long (max ${MAX_CHARACTERS} characters)`],
  [(name) => Buffer.byteLength(name) > MAX_BYTES, "is too long for a file name"],
  [(name) => /\p{Cc}/u.test(name), "contains control characters"],
  [(name) => /[/\\:*?"<>|]/.test(name), "contains characters not allowed in filenames"],
  [(name) => name.startsWith("."), "must not start with a dot"],
  [(name) => name.endsWith("."), "must not end with a dot or space"],
  [
    // Windows treats these as devices, whatever follows a dot.
    (name) => /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i.test(name),
    "is reserved by the operating system",
  ],
];

/** Returns what is wrong with a name, as a sentence about the `owner`, or null. Surrounding blanks don't count. */
export function findNameFault(owner: string, name: unknown): string | null {
  if (typeof name !== "string") return `${owner} name must be a string`;
  const trimmed = name.trim();
  const rule = RULES.find(([isBroken]) => isBroken(trimmed));
  return rule ? `${owner} name ${rule[1]}` : null;
}
