/*
 * Works out a fee rate for each of three speeds. When the wallet's server has to supply them, it
 * must be connected, the three questions go out together, and a single one left unanswered fails
 * the whole estimate.
 */
import type { FeeTier, FeeTiers } from "../../../contract/records/bitcoin.js";
import { isAnswered } from "../../request-errors.js";
import { fetchRecommendedTiers } from "../fees.js";
import { estimateFeeToSatPerVb, FEE_TIERS, TIER_FLOOR_RATE } from "../tx/fee.js";
import { NOT_CONNECTED } from "./obstacles.js";
import { type BitcoinSession, requireSession } from "./session.js";

const NO_ANSWER_TEXT =
  "The Electrum server didn't say what the network fee is now. Try again in a moment, or choose a custom fee rate.";

/** Asks the public explorer, and if that fails the wallet's own server. */
export async function estimateFeeTiers(): Promise<FeeTiers> {
  const session = requireSession();
  try {
    return await fetchRecommendedTiers({ network: session.network });
  } catch {
    return askServer(session);
  }
}

async function askServer({ manager }: BitcoinSession): Promise<FeeTiers> {
  if (!manager.connected) throw new Error(NOT_CONNECTED);
  const rateOf = async (tier: FeeTier) => {
    const estimate = await manager
      .request("blockchain.estimatefee", [FEE_TIERS[tier]])
      .catch((error: unknown) => {
        // An error that the server itself answered is treated like -1, with which Electrum servers
        // say that they have no estimate.
        if (isAnswered(error)) return -1;
        // The lowest rate instead would keep a payment waiting for days while many others pay more.
        throw new Error(NO_ANSWER_TEXT, { cause: error });
      });
    return Math.max(TIER_FLOOR_RATE[tier], estimateFeeToSatPerVb(estimate));
  };
  const [fast, normal, slow] = await Promise.all([
    rateOf("fast"),
    rateOf("normal"),
    rateOf("slow"),
  ]);
  // The tiers are estimated separately, so a slower one may come out dearer. Rates of 5, 8 and 6
  // become 8, 8 and 6.
  return { fast: Math.max(fast, normal, slow), normal: Math.max(normal, slow), slow };
}
