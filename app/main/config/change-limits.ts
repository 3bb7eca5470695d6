/** The deepest setting that the application writes is five levels down. */
const MAX_DEPTH = 16;
/** A configuration in long use holds under a thousand values. */
const MAX_VALUES = 100_000;

/** Returns what makes a page's change too large for the settings file, or "". */
export function findExcess(change: object): string {
  let values = 0;
  function findTooDeep(value: unknown, path: string, depth: number): string {
    values += 1;
    if (typeof value !== "object" || value === null) return "";
    if (depth === MAX_DEPTH) return path;
    for (const [key, inner] of Object.entries(value)) {
      const name = Array.isArray(value) ? `[${key}]` : depth ? `.${key}` : key;
      const found = findTooDeep(inner, path + name, depth + 1);
      if (found) return found;
    }
    return "";
  }
  const tooDeep = findTooDeep(change, "", 0);
  if (values > MAX_VALUES) return "the settings hold too many values";
  return tooDeep && `${tooDeep.slice(0, 80)} is not plain data`;
}
