import { newestAgreed } from "../../newest-agreed.js";
import { asRecord } from "../read-values.js";
import type { HostAnswer } from "./read-node.js";

/** Nodes get a block, which comes every 12 seconds, a moment apart. */
const MAX_APART_MS = 60_000;
/** One node could otherwise keep a deposit valid for days. */
const MAX_LONE_ERROR_MS = 3_600_000;

/**
 * The chain's time in epoch milliseconds, from what nodes say is the latest block: the newest that two hosts agree
 * on. Otherwise the one nearest to the computer's clock counts, or that clock itself.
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
