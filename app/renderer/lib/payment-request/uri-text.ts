// Splits the text of a URI. The platform's own parser doesn't support amounts before a host, and
// tolerates mistakes that a payment code must not contain.

/** Returns the text before and after the first `mark`. Without a mark, the second part is empty. */
export function splitAt(text: string, mark: string): [before: string, after: string] {
  const at = text.indexOf(mark);
  return at < 0 ? [text, ""] : [text.slice(0, at), text.slice(at + mark.length)];
}

export function stripAuthority(text: string): string {
  return text.startsWith("//") ? text.slice(2) : text;
}

export function splitPieces(query: string): [key: string, value: string][] {
  return query
    .split("&")
    .filter(Boolean)
    .map((piece) => splitAt(piece, "="));
}

function decode(text: string): string {
  return decodeURIComponent(text.replaceAll("+", " "));
}

/** Returns a query's parameters, or none at all if there is a broken escape. */
export function readQuery(query: string): Map<string, string> {
  try {
    const pieces = splitPieces(query).filter(([key]) => key);
    return new Map(pieces.map(([key, value]) => [decode(key), decode(value)]));
  } catch {
    return new Map();
  }
}

/** Returns a parameter's value, or null if it is missing or empty. */
export function getValue(parameters: Map<string, string>, name: string): string | null {
  return parameters.get(name)?.trim() || null;
}

/**
 * Whether a parameter, as "name=value", matches. Each name is decoded separately, so that a broken escape
 * elsewhere can't hide one.
 */
export function hasParameter(query: string, pattern: RegExp): boolean {
  return splitPieces(query).some(([key, value]) => {
    const [name] = readQuery(key).keys();
    return pattern.test(`${name ?? key}=${value}`);
  });
}
