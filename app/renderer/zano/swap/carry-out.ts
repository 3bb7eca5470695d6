// Makes the swap of an offer, once the user has confirmed it.
import { askPassword, PASSWORD_PROMPT_BUSY_TEXT } from "../../lib/session/password-confirm.js";
import type { InnerEnd, InnerProgress } from "../../lib/swap-view/form/inner-swaps.js";
import { EXPLORER_TX_URL } from "../constants.js";
import { PAYMENT_OUT_TEXT } from "../session/close-question.js";
import { currentWallet, state } from "../state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { confirmSwap } from "./confirm-swap.js";
import { mapSwapError } from "./failures.js";
import type { FirmOffer } from "./firm-offer.js";
import type { SwapLeg, SwapOfferTerms } from "./offer.js";
import { buildIonicSwapProposal, submitSwapProposal } from "./proposal.js";

export interface SwapRun {
  offer: FirmOffer;
  /** Fails once the wallet was locked or changed. */
  checkSession: () => void;
  /** Never fails. */
  tell: (state: InnerProgress["state"], text: string) => void;
}

/** Null when the user backs out. Fails only when nothing was swapped, with a sentence for the user. */
export async function carryOut(run: SwapRun): Promise<InnerEnd | null> {
  const { offer, tell } = run;
  tell("active", "Waiting for your confirmation…");
  const answer = (await confirmSwap(offer)) ? await askPassword(currentWallet) : "no";
  if (offer.getMsLeft() <= 0) {
    throw new Error("Swap offer expired before you confirmed. Please try again.");
  }
  if (answer === "busy") throw new Error(PASSWORD_PROMPT_BUSY_TEXT);
  if (answer === "no") return null;

  // The registration of an alias pays, too.
  if (state.sendInProgress) throw new Error(PAYMENT_OUT_TEXT);
  // Holds back the auto-lock, the update prompt, and whatever would stop the wallet program.
  state.sendInProgress = true;
  try {
    return await signAndHandOver(run);
  } finally {
    state.sendInProgress = false;
  }
}

async function signAndHandOver({ offer, checkSession, tell }: SwapRun): Promise<InnerEnd> {
  const { terms, getMsLeft } = offer;
  tell("active", "Signing…");
  const proposal = await sign(terms, checkSession);
  if (getMsLeft() <= 0) {
    throw new Error("Swap offer expired while building proposal. Please try again.");
  }
  tell("active", "Broadcasting…");
  // Nothing may be awaited between this and the hand-over.
  checkSession();
  const result = await submitSwapProposal(terms, proposal);
  if (result.outcome === "refused") throw new Error(result.message, { cause: result.error });
  refreshBalance().catch(() => {});
  if (result.outcome === "unknown") {
    tell("unknown", result.message);
    return { outcome: "unknown" };
  }
  tell("done", "Swap sent");
  const { txId } = result;
  return {
    outcome: "sent",
    txId,
    explorerUrl: EXPLORER_TX_URL + txId,
    sent: describeLeg(terms.send),
    received: describeLeg(terms.receive),
  };
}

async function sign(terms: SwapOfferTerms, lastCheck: () => void): Promise<string> {
  try {
    return await buildIonicSwapProposal(terms, await zano.swapBotAddress(), { lastCheck });
  } catch (error) {
    // Why a wallet that was left didn't sign is of no interest.
    lastCheck();
    throw new Error(mapSwapError(error, { stage: "sign" }), { cause: error });
  }
}

const describeLeg = ({ amount, ticker }: SwapLeg) => `${amount} ${ticker}`;
