// Errors quote what they failed on, and the crash log may be uploaded: what looks like a key or a seed
// phrase is taken out of every text before it is kept.
const SECRET_SHAPES = [
  // Private keys and access secrets. Transaction ids look the same and go with them.
  /[0-9a-f]{64,}/gi,
  // Seed phrases have 12 words or more. A sentence rarely has that many in a row without a short one.
  /\b[a-z]{3,12}(?:[\s",]+[a-z]{3,12}){11,}\b/gi,
  // What JSON.parse couldn't read, be it a typed password or a program's reply.
  /(?<=Unexpected token ).+?(?= is not valid JSON)/gs,
];
const SECRET_FIELDS = /pass(word|phrase)|secret|seed|mnemonic|private_?key/i;

export function scrubText(text: string): string {
  return SECRET_SHAPES.reduce((scrubbed, shape) => scrubbed.replace(shape, "[redacted]"), text);
}

export function toScrubbedJson(value: unknown): string {
  return JSON.stringify(value, scrubField);
}

function scrubField(name: string, value: unknown): unknown {
  if (SECRET_FIELDS.test(name)) return "[redacted]";
  return typeof value === "string" ? scrubText(value) : value;
}
