// Which names a user can give to something that lies in a file of its own. They hold on every system, so
// that the file can be taken to another one.

export const MAX_CHARACTERS = 100;
/** Linux takes 255 for a file's name, and the files beside a wallet add up to 55 to its name. */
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
    // Windows takes them for devices, whatever follows a dot.
    (name) => /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i.test(name),
    "is reserved by the operating system",
  ],
];

/** What is wrong with the name of a "Wallet", as a sentence; null for a good one. Blanks around it don't count. */
export function findNameFault(owner: string, name: unknown): string | null {
  if (typeof name !== "string") return `${owner} name must be a string`;
  const trimmed = name.trim();
  const rule = RULES.find(([isBroken]) => isBroken(trimmed));
  return rule ? `${owner} name ${rule[1]}` : null;
}
