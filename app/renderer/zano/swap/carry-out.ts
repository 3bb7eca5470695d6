// Carries out the swap of an offer after the user has confirmed it.
import { isSendOutcomeUnknown, markSendOutcomeUnknown } from "../../../contract/error-marks.js";
import { earlierSendsWarning, payRecorded } from "../../lib/send/send-attempts.js";
import { withoutSendOutcomeToken } from "../../lib/send/send-outcome.js";
import { PAYMENT_OUT_TEXT } from "../../lib/session/close-question.js";
import { askPassword, PASSWORD_PROMPT_BUSY_TEXT } from "../../lib/session/password-confirm.js";
import { describeLoss } from "../../lib/swap/prices.js";
import type { InnerEnd, InnerProgress, SignedSwap } from "../../lib/swap-view/form/inner-swaps.js";
import { EXPLORER_TX_URL } from "../constants.js";
import { currentWallet, state } from "../state.js";
import { getRecentAssetPriceUsd } from "../wallet/asset-price.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { describeLastZano } from "../wallet/missing-zano.js";
import { confirmSwap } from "./confirm-swap.js";
import { mapSwapError } from "./failures.js";
import type { FirmOffer } from "./firm-offer.js";
import type { SwapLeg, SwapOfferTerms } from "./offer.js";
import { buildIonicSwapProposal, submitSwapProposal } from "./proposal.js";
import { toSwapAttempt } from "./swap-attempt.js";

export interface SwapRun {
  offer: FirmOffer;
  /** Throws once the wallet was locked or changed. */
  checkSession: () => void;
  /** Never throws. */
  tell: (state: InnerProgress["state"], text: string) => void;
  beforeHandOver?: (swap: SignedSwap) => Promise<void>;
}

/**
 * Returns null if the user backs out. If it throws, nothing was swapped; the message is for the user.
 */
export async function carryOut(run: SwapRun): Promise<InnerEnd | null> {
  const { offer, tell } = run;
  tell("active", "Waiting for your confirmation…");
  const { send, receive } = offer.terms;
  const warnings = [
    describeLoss(toPriced(send), toPriced(receive)),
    earlierSendsWarning(toAttempt(offer)),
    describeLastZano(send.assetId, send.atomic, receive.assetId),
  ];
  const warning = warnings.filter(Boolean).join(" ");
  const answer = (await confirmSwap(offer, warning)) ? await askPassword(currentWallet) : "no";
  if (offer.getMsLeft() <= 0) {
    throw new Error("Swap offer expired before you confirmed. Please try again.");
  }
  if (answer === "busy") throw new Error(PASSWORD_PROMPT_BUSY_TEXT);
  if (answer === "no") return null;

  // Registering an alias is a payment too.
  if (state.sendInProgress) throw new Error(PAYMENT_OUT_TEXT);
  // Holds back the auto-lock, the update prompt, and anything else that would stop the wallet program.
  state.sendInProgress = true;
  try {
    return await signAndHandOver(run);
  } finally {
    state.sendInProgress = false;
  }
}

async function signAndHandOver(run: SwapRun): Promise<InnerEnd> {
  const { offer, checkSession, tell, beforeHandOver } = run;
  const { terms } = offer;
  tell("active", "Signing…");
  const proposal = await sign(terms, checkSession);
  checkSession();
  const swap = { sent: describeLeg(terms.send), received: describeLeg(terms.receive) };
  await beforeHandOver?.({ ...swap, walletFile: state.currentWalletFile });
  let txId: string;
  try {
    txId = await payRecorded(toAttempt(offer), () => handOver(run, proposal));
  } catch (error) {
    if (!isSendOutcomeUnknown(error)) throw error;
    refreshBalance().catch(() => {});
    tell("unknown", withoutSendOutcomeToken((error as Error).message));
    return { outcome: "unknown" };
  }
  refreshBalance().catch(() => {});
  tell("done", "Swap sent");
  return { outcome: "sent", txId, explorerUrl: EXPLORER_TX_URL + txId, ...swap };
}

/** Returns the transaction's id. The error is marked if the swap may have gone through. */
async function handOver(run: SwapRun, proposal: string): Promise<string> {
  const { offer, checkSession, tell } = run;
  if (offer.getMsLeft() <= 0) {
    throw new Error("Swap offer expired while building proposal. Please try again.");
  }
  tell("active", "Broadcasting…");
  // Nothing may be awaited between this and the hand-over.
  checkSession();
  const result = await submitSwapProposal(offer.terms, proposal);
  if (result.outcome === "sent") return result.txId;
  const { outcome, message, error: cause } = result;
  throw new Error(outcome === "unknown" ? markSendOutcomeUnknown(message) : message, { cause });
}

async function sign(terms: SwapOfferTerms, lastCheck: () => void): Promise<string> {
  try {
    return await buildIonicSwapProposal(terms, await zano.swapBotAddress(), { lastCheck });
  } catch (error) {
    // If the wallet was left, that is the error to report, not the signing failure.
    lastCheck();
    throw new Error(mapSwapError(error, { stage: "sign" }), { cause: error });
  }
}

const toAttempt = ({ terms: { send } }: FirmOffer) =>
  toSwapAttempt(send.assetId, describeLeg(send));

const toPriced = ({ amount, ticker }: SwapLeg) => ({
  amount,
  priceUsd: getRecentAssetPriceUsd(ticker),
});

const describeLeg = ({ amount, ticker }: SwapLeg) => `${amount} ${ticker}`;
