// Taking the text of a URI apart. The platform's own parser knows no amounts in front of a host and
// forgives what a payment code must not have.

/** The text before the first `mark` and the text after it, which is empty without one. */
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

/** The parameters of a query. One broken escape makes all of them unreadable: then there are none. */
export function readQuery(query: string): Map<string, string> {
  try {
    const pieces = splitPieces(query).filter(([key]) => key);
    return new Map(pieces.map(([key, value]) => [decode(key), decode(value)]));
  } catch {
    return new Map();
  }
}

/** A parameter's value, or null when there is nothing in it. */
export function getValue(parameters: Map<string, string>, name: string): string | null {
  return parameters.get(name)?.trim() || null;
}

/**
 * BIP21: a parameter that the payer doesn't understand forbids the payment when its name begins with
 * "req-". Each name is read by itself, so that a broken escape elsewhere hides none.
 */
export function hasRequirement(query: string): boolean {
  return splitPieces(query).some(([key]) => {
    const [name] = readQuery(key).keys();
    return /^req-/i.test(name ?? key);
  });
}
