import { newestAgreed } from "../../newest-agreed.js";
import { asRecord } from "../read-values.js";
import type { HostAnswer } from "./read-node.js";

/** A new block comes every 12 seconds, and reaches the nodes at slightly different times. */
const MAX_APART_MS = 60_000;
/** Otherwise a single node could keep a deposit valid for days. */
const MAX_LONE_ERROR_MS = 3_600_000;

/**
 * The chain's time in epoch milliseconds, from the latest blocks that nodes report: the newest time that two
 * hosts agree on. Without agreement, it is the one closest to the computer's clock, or that clock itself.
 */
export function readChainTime(blocks: readonly HostAnswer[]): number {
  const now = Date.now();
  const byHost = new Map(blocks.map(({ host, answer }) => [host, answer]));
  const times = [...byHost.values()]
    .map((block) => Number(asRecord(block).timestamp ?? NaN) * 1000)
    .filter((time) => time > 0);
  const agreed = newestAgreed(times, MAX_APART_MS);
  if (agreed !== undefined) return agreed;
  const errorOf = (time: number) => Math.abs(time - now);
  const [nearest = now] = times.sort((one, other) => errorOf(one) - errorOf(other));
  return errorOf(nearest) <= MAX_LONE_ERROR_MS ? nearest : now;
}
