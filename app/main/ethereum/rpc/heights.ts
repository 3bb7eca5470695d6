// Tracks how far a wallet's endpoints have followed the chain. One that is stuck answers as readily as any
// other, but its answers are stale.
import { newestAgreed } from "../../newest-agreed.js";

/** Healthy endpoints are a block or two apart, and a slow one needs a moment for each block. */
const MAX_BLOCKS_APART = 5;
/** A block comes every 12 seconds, and now and then one is missed. */
const STUCK_AFTER_MS = 120_000;
/**
 * How long a reported height counts. An endpoint that was ahead may be offline for a while, but it may also
 * have been wrong.
 */
const HEIGHT_VALID_MS = 3_600_000;

interface Height {
  height: number;
  /** When the endpoint last reported this height. */
  at: number;
  /** When the endpoint first reported this height. */
  since: number;
  /** The endpoint has reported a new block since it was first asked. */
  hasMoved: boolean;
}

export class EndpointHeights {
  readonly #noted = new Map<string, Height>();
  readonly #known: Pick<Height, "height" | "at">;
  /** The endpoints that failed to report their height when they were last asked. */
  readonly #silent = new Set<string>();

  /** `knownHeight` is the newest block that was known before any endpoint was asked. */
  constructor(knownHeight = 0) {
    this.#known = { height: knownHeight, at: Date.now() };
  }

  note(url: string, height: number): void {
    const at = Date.now();
    const last = this.#noted.get(url);
    this.#noted.set(url, {
      height,
      at,
      since: last?.height === height ? last.since : at,
      hasMoved: last !== undefined && (last.hasMoved || height > last.height),
    });
    this.#silent.delete(url);
  }

  noteSilence(url: string): void {
    this.#silent.add(url);
  }

  /** Whether the endpoint has been seen to get new blocks. */
  hasMoved(url: string): boolean {
    return this.#read(url)?.hasMoved ?? false;
  }

  isBehind(url: string, endpoints: readonly string[]): boolean {
    const own = this.#read(url);
    if (!own) return false;
    const heights = this.#heightsOf(endpoints);
    const known = isValid(this.#known) ? this.#known.height : 0;
    // A stuck endpoint looks just like a good one until a new block comes.
    const isAlone = endpoints.every(
      (other) => other === url || (this.#silent.has(other) && !this.#read(other)),
    );
    if (isAlone && known === 0) return !own.hasMoved;
    const tip = agreedHeight(heights) ?? Math.max(known, ...heights);
    return tip - own.height > MAX_BLOCKS_APART;
  }

  /** Returns the height that one endpoint claims, or what others agree on if the claim is far ahead of that. */
  limit(claimed: number, endpoints: readonly string[]): number {
    const agreed = agreedHeight(this.#heightsOf(endpoints)) ?? claimed;
    return claimed - agreed > MAX_BLOCKS_APART ? agreed : claimed;
  }

  #heightsOf(endpoints: readonly string[]): number[] {
    const all = endpoints.flatMap((url) => this.#read(url) ?? []);
    // Several endpoints can be stuck at the same block, and then their agreement proves nothing.
    const moving = all.filter(({ at, since }) => at - since < STUCK_AFTER_MS);
    return (moving.length > 0 ? moving : all).map(({ height }) => height);
  }

  #read(url: string): Height | undefined {
    const noted = this.#noted.get(url);
    return noted && isValid(noted) ? noted : undefined;
  }
}

function isValid({ at }: Pick<Height, "at">): boolean {
  return Math.abs(Date.now() - at) < HEIGHT_VALID_MS;
}

/** The newest block that two endpoints know about. */
export function agreedHeight(heights: readonly number[]): number | undefined {
  return newestAgreed(heights, MAX_BLOCKS_APART);
}
