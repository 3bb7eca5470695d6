// Swaps on the Zano chain itself, for the swap form: estimates, firm offers, and complete swaps.
import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import { createListeners } from "../../lib/listeners.js";
import { createLogger } from "../../lib/logger.js";
import { SESSION_ENDED_TEXT } from "../../lib/send/send-flow.js";
import { isNativePair } from "../../lib/swap/asset-catalogue.js";
import type { InnerEnd, InnerSwaps } from "../../lib/swap-view/form/inner-swaps.js";
import type { AssetPair } from "../../lib/swap-view/form/pair-rules.js";
import { currentSession } from "../state.js";
import { showBaseAddress } from "../wallet/address.js";
import { carryOut, type SwapRun } from "./carry-out.js";
import { mapSwapError } from "./failures.js";
import { describeOffer, estimateSwap } from "./figures.js";
import { findLostSwaps } from "./find-lost-swaps.js";
import { requestFirmOffer, type FirmOffer } from "./firm-offer.js";
import { getAllPairs } from "./pairs.js";
import { compareOfferWithShownQuote, shownSwapQuote } from "./shown-quote.js";

/**
 * Quotes, checks and carries out swaps for the form, keeping one firm offer between calls. A quote
 * leaves its offer in `held`, and a swap that soon follows uses that offer if it still fits, or
 * else requests another. The swap then compares the offer with the figures the user saw before
 * handing it to `carryOut`. Failures during a swap are reported as progress and end as "stopped",
 * while those of a quote or refresh are thrown.
 */
const log = createLogger("swap");

export function createInnerSwaps(): InnerSwaps {
  const listeners = createListeners<[]>("swap");
  /** The last offer, until it has been used or is no longer valid. */
  let held: FirmOffer | null = null;

  async function requestOffer(pair: AssetPair, amount: string): Promise<FirmOffer> {
    // Cleared before the request, so that a failed one can't leave an older offer to be used.
    held = null;
    try {
      held = await requestFirmOffer(pair, amount);
      return held;
    } catch (error) {
      throw new Error(mapSwapError(error, { stage: "offer" }), { cause: error });
    }
  }

  /** Throws if no swap is possible, with a message for the user. */
  async function run(
    pair: AssetPair,
    amount: string,
    shown: string,
    rest: Omit<SwapRun, "offer">,
  ): Promise<InnerEnd> {
    const { checkSession, tell } = rest;
    tell("active", "Quoting…");
    await checkWallet();
    // An offer 9 seconds old with 16 seconds left is reused for the same assets and amount; at 10
    // seconds old, or with 15 left, a new one is requested.
    const offer = held?.isGoodFor(pair, amount) ? held : await requestOffer(pair, amount);
    // The session may have ended during either wait above.
    checkSession();

    const { terms, sendAmount } = offer;
    // Carries the offer's own figures, so the caller gets them even if the price check fails.
    const stopped = { outcome: "stopped", offer: describeOffer(terms) } as const;
    const price = compareOfferWithShownQuote(terms, toShownQuote(pair, sendAmount, shown));
    if (!price.ok) {
      tell("error", price.message);
      return stopped;
    }
    const end = await carryOut({ offer, ...rest });
    // Without an end, the offer stays held and a prompt retry can use it again.
    if (end) held = null;
    return end ?? stopped;
  }

  return {
    covers: ({ from, to }) => isNativePair(from, to),
    provider: { id: NATIVE_PROVIDER_ID, terms: "Atomic on-chain swap", badge: "Native" },
    estimate: estimateSwap,
    getOffer: async (pair, amount) => describeOffer((await requestOffer(pair, amount)).terms),

    async swap(pair, amount, shown, report, beforeHandOver) {
      // Taken before the first wait, so that later checks compare against the session in which the
      // swap began.
      const isCurrent = currentSession();
      const checkSession = () => {
        if (!isCurrent()) throw new Error(SESSION_ENDED_TEXT);
      };
      const tell: SwapRun["tell"] = (state, text) => {
        try {
          report({ state, text });
        } catch (error) {
          // A drawing error must not make a swap that went out look as if it had failed.
          log.error("a swap's progress could not be shown:", error);
        }
      };
      try {
        return await run(pair, amount, shown, { checkSession, tell, beforeHandOver });
      } catch (error) {
        log.warn("no swap:", error);
        held = null;
        tell("error", (error as Error).message || "Swap failed.");
        return { outcome: "stopped" };
      }
    },

    findLost: findLostSwaps,

    async refresh() {
      try {
        // The result isn't needed here: the call replaces the known pairs that `estimateSwap`
        // reads, so listeners are told only afterwards.
        await getAllPairs();
      } catch (error) {
        throw new Error(mapSwapError(error, { stage: "offer" }), { cause: error });
      }
      listeners.tell();
    },
    onChange: listeners.add,
  };
}

/**
 * Any failure to show the address counts as a wallet that isn't ready, and stops the swap before
 * an offer is requested.
 */
async function checkWallet(): Promise<void> {
  try {
    await showBaseAddress();
  } catch (error) {
    const message =
      "Wallet not ready. Unlock and wait for the backend to finish syncing, then try again.";
    throw new Error(message, { cause: error });
  }
}

/**
 * Takes the amount the server was asked for, not the typed text.
 */
const toShownQuote = ({ from, to }: AssetPair, sendAmount: string, receiveAmount: string) =>
  shownSwapQuote({
    sendAssetId: from.assetId ?? "",
    receiveAssetId: to.assetId ?? "",
    sendAmount,
    receiveAmount,
  });
