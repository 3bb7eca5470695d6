// How far the endpoints of a wallet have followed the chain. One that is stuck answers as readily as any other,
// only its answers are old.

/** Healthy endpoints are a block or two apart, and a slow one needs a moment for each block. */
const MAX_BLOCKS_APART = 5;
/** An endpoint that was ahead may be away for a while, but it may also have been wrong. */
const HEIGHT_VALID_MS = 3_600_000;

export class EndpointHeights {
  readonly #noted = new Map<string, { height: number; at: number }>();

  note(url: string, height: number): void {
    this.#noted.set(url, { height, at: Date.now() });
  }

  isBehind(url: string, endpoints: readonly string[]): boolean {
    const height = this.#heightOf(url);
    if (height === undefined) return false;
    const heights = endpoints.flatMap((other) => this.#heightOf(other) ?? []);
    const tip = agreedHeight(heights) ?? Math.max(...heights);
    return tip - height > MAX_BLOCKS_APART;
  }

  #heightOf(url: string): number | undefined {
    const noted = this.#noted.get(url);
    return noted && Math.abs(Date.now() - noted.at) < HEIGHT_VALID_MS ? noted.height : undefined;
  }
}

/** The newest block that two endpoints know of: a single one can claim any height. */
export function agreedHeight(heights: readonly number[]): number | undefined {
  const newestFirst = heights.toSorted((one, other) => other - one);
  return newestFirst.find(
    (height, at) => height - (newestFirst[at + 1] ?? NaN) <= MAX_BLOCKS_APART,
  );
}
