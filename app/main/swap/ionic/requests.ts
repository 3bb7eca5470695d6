// Swaps within the Zano chain: the Zano page's requests to the swap server.
import { SWAP_BOT_ADDRESS } from "../../../contract/build-settings.js";
import type {
  PossibleOtherSwap,
  PossibleSwap,
  SwapOffer,
  SwapOfferRequest,
} from "../../../contract/records/ionic-swap.js";
import { handle } from "../../handle.js";
import { asRecord, num } from "../read-values.js";
import { qdAcceptSwapOffer } from "./accept.js";
import { qdFetch } from "./server.js";

handle("swap:possibleSwaps", async () => {
  const { payload } = await qdFetch("/get-possible-swaps");
  return payload as PossibleSwap[];
});
handle("swap:possibleOtherSwaps", async () => {
  const { payload } = await qdFetch("/get-possible-other-swaps");
  return payload as PossibleOtherSwap[];
});
// Each of the two addresses only has offers for its own pairs.
handle("swap:requestOffer", (request) => requestOffer("/request-swap-offer", request));
handle("swap:requestOtherOffer", (request) => requestOffer("/request-other-swap-offer", request));
handle("swap:acceptOffer", async (acceptance) => {
  // Checked before anything is sent, since a proposal can't be taken back.
  if (!acceptance?.id || !acceptance.rawProposalHex) {
    throw new Error("Missing id or rawProposalHex for swap acceptance");
  }
  return qdAcceptSwapOffer(acceptance);
});
handle("swap:botAddress", () => SWAP_BOT_ADDRESS);

/**
 * Returns the offer with its expiry moved to this computer's clock. If the clock is 60,000 ms
 * ahead, an expiry of 1,000,000 becomes 1,060,000; if it is behind, the expiry moves earlier. An
 * offer without a positive expiry is returned as it came.
 */
async function requestOffer(path: string, request: SwapOfferRequest): Promise<SwapOffer> {
  const { payload, clockAheadMs } = await qdFetch(path, buildOfferRequestBody(request));
  const offer = payload as SwapOffer;
  const expiryTime = num(asRecord(payload).expiryTime);
  // Otherwise a computer whose clock is a minute ahead would find every offer expired.
  return expiryTime > 0 ? { ...offer, expiryTime: expiryTime + clockAheadMs } : offer;
}

/**
 * Picks out the four known fields, so nothing else in a page's request reaches the server.
 * `Object` lets a null request fail with the message below.
 */
function buildOfferRequestBody(request: SwapOfferRequest): SwapOfferRequest {
  const { userSendAsset, userReceiveAsset, userSendAmount, userWantAmount } = Object(
    request,
  ) as SwapOfferRequest;
  // One of the two amounts is enough, and both are passed on if both are given.
  if (!userSendAsset || !userReceiveAsset || (!userSendAmount && !userWantAmount)) {
    throw new Error("Missing required fields for swap offer");
  }
  // Spreading an empty or undefined amount adds no field, so the server sees it as absent and not
  // as "". A number such as 5 is sent as "5".
  return {
    userSendAsset,
    userReceiveAsset,
    ...(userSendAmount && { userSendAmount: String(userSendAmount) }),
    ...(userWantAmount && { userWantAmount: String(userWantAmount) }),
  };
}
