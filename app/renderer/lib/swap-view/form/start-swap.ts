// Starts the swap that the form shows, with a provider's quote or within the wallet's own network.
import { providerName } from "../../swap/provider-names.js";
import { SwapRequestError } from "../../swap/providers.js";
import type { GoodQuote } from "../../swap/quote-rows.js";
import type { SwapPage } from "../page.js";
import type { SwapChoice } from "../swap-choice.js";
import { floorForField } from "./amount-text.js";
import type { FormReading } from "./form-reading.js";
import type { FormState } from "./form-state.js";
import type { FormStore } from "./form-store.js";
import type { InnerSwaps } from "./inner-swaps.js";
import { describeAddressProblem, describePayoutProblem } from "./payout-problem.js";
import { describeFailure } from "./quote-problem.js";
import { describeWorseQuote } from "./renewed-quote.js";

/**
 * Resolves once the order is on the card, or the user has backed out. Rejects with an error worded for the user,
 * which the form shows.
 */
export type PlaceOrder = (choice: SwapChoice) => Promise<void>;

const NO_ADDRESS_TEXT = "Wallet address is not ready yet. Refresh the wallet and try again.";

export async function startSwap(
  page: SwapPage,
  form: FormStore,
  placeOrder: PlaceOrder,
): Promise<void> {
  // The wallet and the prices may have changed without an event.
  form.update();
  if (!form.getFigures().start.isEnabled) return;
  const { inner } = page;
  if (inner && form.read().inner) {
    return form.hold("Swap In Progress", () => swapWithin(inner, form));
  }
  const { payout, refund } = checkAddresses(form);
  form.update({ payout, refund });
  if (payout.error || refund.error) return;
  await form.hold("Creating swap…", async () => ({
    problem: await orderSwap(page, form, placeOrder),
  }));
}

async function swapWithin(inner: InnerSwaps, form: FormStore): Promise<Partial<FormState>> {
  const { pair } = form.getState();
  const { typed, receive } = form.read();
  const end = await inner.swap(pair, typed, receive, (progress) => form.update({ progress }));
  form.quotes.clear();
  // If the progress is still active, the user has backed out.
  const { progress } = form.getState();
  const outcome = { progress: progress?.state === "active" ? undefined : progress };
  if (end.outcome === "stopped") {
    if (end.offer) form.quotes.putOffer({ pair, amount: typed }, end.offer);
    return outcome;
  }
  if (end.outcome === "unknown") return { ...outcome, text: "" };
  const { received, sent, txId, explorerUrl } = end;
  const provider = providerName(inner.provider.id);
  return { ...outcome, text: "", result: { received, sent, provider, orderId: txId, explorerUrl } };
}

function checkAddresses(form: FormStore): Pick<FormState, "payout" | "refund"> {
  const { pair, payout, refund } = form.getState();
  const isPaidOutside = form.read().direction !== "in";
  const isRefunded = form.getFigures().refund !== undefined && refund.address.trim() !== "";
  return {
    payout: { ...payout, error: isPaidOutside ? describePayoutProblem(payout, pair.to) : "" },
    refund: {
      ...refund,
      error: isRefunded ? describeAddressProblem(refund.address, pair.from) : "",
    },
  };
}

/** Returns why there is no order, or "" if the user knows. */
async function orderSwap(page: SwapPage, form: FormStore, placeOrder: PlaceOrder): Promise<string> {
  const { wallet } = page;
  const state = form.getState();
  const reading = form.read();
  const file = wallet.getFile();
  const isStillOpen = () => wallet.isUnlocked() && wallet.getFile() === file;
  try {
    const ownAddress = wallet.getAddress() || (await wallet.loadAddress());
    if (!isStillOpen()) return "";
    if (!ownAddress && reading.direction !== "through") return NO_ADDRESS_TEXT;
    const choice = describeChoice(state, reading, reading.quote!, ownAddress);
    if (form.quotes.areOld()) {
      await form.quotes.askAgain(choice.quote.provider);
      // The form itself shows why there is no quote any more, or why it can't be used.
      const { quote: renewed, haveAllAnswered } = form.read();
      if (!isStillOpen() || !renewed || !form.canStart()) return "";
      const problem = describeWorseQuote(choice, renewed, haveAllAnswered);
      if (problem) return problem;
      choice.quote = renewed;
    }
    await placeOrder(choice);
    return "";
  } catch (error) {
    // An order is refused if its provider's price has moved away from the quote.
    form.quotes.renew();
    // All other errors explain themselves why nothing was started.
    return error instanceof SwapRequestError ? describeFailure(error) : (error as Error).message;
  }
}

function describeChoice(
  { pair, side, payout, refund }: FormState,
  { direction, typed, send }: FormReading,
  quote: GoodQuote,
  ownAddress: string,
): SwapChoice {
  return {
    ...pair,
    direction,
    side,
    amount: typed,
    depositAmount: send,
    payoutAmount: side === "receive" ? typed : floorForField(quote.amountTo),
    quote,
    payoutAddress: direction === "in" ? ownAddress : payout.address.trim(),
    payoutMemo: direction === "in" ? "" : payout.memo.trim(),
    refundAddress: direction === "out" ? ownAddress : refund.address.trim(),
  };
}
