import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, type Endpoints } from "../../ethereum-rpc/quorum.js";
import { newestAgreed } from "../../newest-agreed.js";
import { asRecord } from "../read-values.js";

/** A new block comes every 12 seconds, and reaches the endpoints at slightly different times. */
const MAX_APART_MS = 60_000;

/**
 * The time by which the contracts judge a deposit, in epoch milliseconds. The computer's clock can be wrong, so it
 * only counts if no two hosts agree.
 */
export async function readChainTime(manager: Endpoints): Promise<number> {
  const { answers } = await askHosts(manager, async (request) => {
    const { timestamp } = asRecord(await request("eth_getBlockByNumber", ["latest", false]));
    return Number(hexToBigInt(timestamp)) * 1_000;
  }).catch(() => ({ answers: [] }));
  return newestAgreed(answers, MAX_APART_MS) ?? Date.now();
}
