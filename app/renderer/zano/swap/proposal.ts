// Has the wallet sign a swap, and hands it over to the swap server, which completes it.
import { isSendOutcomeUnknown } from "../../../contract/error-marks.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../lib/send/send-outcome.js";
import { validTxHash } from "../../lib/swap/order/tx-ids.js";
import { walletRpc, type WalletRpcOptions } from "../wallet/calls.js";
import { mapSwapError, SwapWalletError } from "./failures.js";
import { isChecked, NOT_CHECKED_TEXT, type SwapLeg, type SwapOfferTerms } from "./offer.js";

export type SwapSubmitResult =
  | { outcome: "sent"; txId: string }
  /** Nothing was carried out, so the swap can be tried again. */
  | { outcome: "refused"; message: string; error?: unknown }
  /** The swap may have gone through. */
  | { outcome: "unknown"; message: string; error?: unknown };

/** 0.01 ZANO. The swap server takes no other fee. */
export const IONIC_SWAP_FEE_PAID_BY_A = 10_000_000_000;
export const SWAP_FEE_TEXT = `${atomicToDisplayString(IONIC_SWAP_FEE_PAID_BY_A)} ZANO`;
const MAX_DETAIL_CHARS = 220;

/** Returns the signed proposal. No money moves until the swap server has it. */
export async function buildIonicSwapProposal(
  terms: SwapOfferTerms,
  botAddress: string,
  options?: WalletRpcOptions,
): Promise<string> {
  if (!isChecked(terms)) throw new Error(NOT_CHECKED_TEXT);
  if (!botAddress) throw new Error("Missing swap destination address");
  // With any further field, the wallet program returns an empty proposal.
  const params = {
    destination_address: botAddress,
    proposal: {
      fee_paid_by_a: IONIC_SWAP_FEE_PAID_BY_A,
      to_finalizer: [toPayment(terms.send)],
      to_initiator: [toPayment(terms.receive)],
    },
  };
  const reply = await walletRpc<{ hex_raw_proposal?: string }>(
    "ionic_swap_generate_proposal",
    params,
    options,
  ).catch((error: Error) => {
    throw new SwapWalletError(error.message, { cause: error });
  });
  const proposal = reply.result?.hex_raw_proposal;
  if (proposal) return proposal;
  const detail = describeReply(reply.result ?? reply);
  throw new Error(`Wallet did not return a swap proposal. simplewallet response: ${detail}.`);
}

/** Never throws: from here on, the swap can't be taken back. */
export async function submitSwapProposal(
  terms: SwapOfferTerms,
  rawProposalHex: string,
): Promise<SwapSubmitResult> {
  if (!isChecked(terms)) return { outcome: "refused", message: NOT_CHECKED_TEXT };
  if (!terms.offerId || !rawProposalHex) {
    const message =
      "The swap offer or its signed proposal is missing, so nothing was handed to the swap server.";
    return { outcome: "refused", message };
  }
  try {
    const answer = await zano.swapAcceptOffer({ id: terms.offerId, rawProposalHex });
    const txId = validTxHash("ZANO", answer);
    if (txId) return { outcome: "sent", txId };
    return { outcome: "unknown", message: SEND_OUTCOME_UNKNOWN_TEXT };
  } catch (error) {
    if (isSendOutcomeUnknown(error)) {
      return { outcome: "unknown", message: SEND_OUTCOME_UNKNOWN_TEXT, error };
    }
    return { outcome: "refused", message: mapSwapError(error, { stage: "accept" }), error };
  }
}

/** The wallet program reads amounts of any size exactly if they are text. */
const toPayment = ({ assetId, atomic }: SwapLeg) => ({ amount: String(atomic), asset_id: assetId });

function describeReply(reply: object): string {
  const text = JSON.stringify(reply);
  if (text === "{}") return "(empty)";
  return text.length > MAX_DETAIL_CHARS ? `${text.slice(0, MAX_DETAIL_CHARS)}…` : text;
}
