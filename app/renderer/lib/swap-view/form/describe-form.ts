// Turns the form's state into what the view draws.
import { NATIVE_PROVIDER_NAME } from "../../../../contract/native-provider.js";
import { NETWORKS } from "../../../../contract/networks.js";
import { QUSD_ASSET_ID } from "../../../../contract/zano-assets.js";
import { formatUsd } from "../../amounts/dollars.js";
import { describeDoubt } from "../../amounts/known-price.js";
import { groupThousands } from "../../send/send-amount.js";
import { formatSwapAmount } from "../../swap/amounts.js";
import { describeLoss, formatApproxUsd } from "../../swap/prices.js";
import { type GoodQuote, quotedFigure, quoteFeeText } from "../../swap/quote-rows.js";
import { swapShortfallNote } from "../../swap/spendable.js";
import type { SwapAsset } from "../../swap/swap-assets.js";
import type { SwapHolding, SwapPage } from "../page.js";
import { coinsOfText, describeUnreadable, dollarsOfCoins, roundForField } from "./amount-text.js";
import type { QuoteList, QuoteRow, SideFigures, SwapFormFigures } from "./figures.js";
import type { FormReading } from "./form-reading.js";
import type { FormState } from "./form-state.js";
import type { InnerFigures } from "./inner-swaps.js";
import type { PairSide } from "./pair-rules.js";
import {
  ceilingOf,
  checkQuote,
  isAboveCeiling,
  isBelowMin,
  isDollarCoin,
  isInRange,
  type StartCheck,
} from "./start-check.js";

export interface FormSurroundings {
  page: SwapPage;
  /** Why there is no quote. */
  problem: string;
  /** Whether an Ethereum wallet outside the application is connected. */
  isPaired: boolean;
}

const INNER_DISCLAIMER =
  "Swaps execute atomically on-chain via the Q Dollar swap server. Funds remain in your wallet until the on-chain swap completes.";
const EXCHANGE_DISCLAIMERS = {
  fixed:
    "Cross-chain swaps are fulfilled by third-party exchanges. Rates are locked when the order is created; funds move once you send the deposit.",
  float:
    "Cross-chain swaps are fulfilled by third-party exchanges. Funds move once you send the deposit.",
};
const FLOAT_HINT =
  "Floating rate: the final amount may differ slightly from the amount you entered. Switch to Fixed to receive exactly this amount.";
/** The payout goes to an address, and only its owner can see whether there is any ZANO. */
const RECEIVER_FEE_TEXT = "To send qUSD later, the receiving wallet also needs a little ZANO.";
const BRIDGE_LEFT_OUT_TEXT = `Switch to Float to see ${NATIVE_PROVIDER_NAME}'s offer.`;

export function describeForm(
  state: FormState,
  reading: FormReading,
  surroundings: FormSurroundings,
): SwapFormFigures {
  const { page } = surroundings;
  const { inner } = reading;
  const missingFee = findMissingFee(reading);
  const check: StartCheck = missingFee
    ? { note: missingFee.note, isError: true, canStart: false }
    : checkForm(state, reading);
  const rest = check.isError ? "" : page.wallet.describeRest?.(state.pair, reading.send);
  return {
    from: {
      ...describeSide("from", state, reading, page),
      ...describeSendControls(state, reading),
    },
    to: describeSide("to", state, reading, page),
    rateType: inner ? undefined : state.rateType,
    note: {
      text: [rest, check.note].filter(Boolean).join(" "),
      isError: Boolean(check.isError),
      ...(check.isWarning && { isWarning: true }),
    },
    missingTicker: missingFee?.swap.to.ticker,
    payout: inner ? undefined : describePayout(state, reading, page),
    payoutNote: inner ? "" : describePayoutNote(state, reading, page),
    refund: inner ? undefined : describeRefund(state, reading),
    quotes: describeQuotes(state, reading, surroundings),
    terms: describeTerms(state, reading, page),
    disclaimer: describeWay(state, reading, page),
    start: {
      label: describeStart(reading, surroundings),
      isEnabled: check.canStart && !reading.isOutdated,
      isWaiting: state.problem !== "" && reading.isLoading,
    },
    progress: state.progress,
    isHeld: false,
  };
}

function describeFormLoss({ send, receive, price, isOutdated }: FormReading): string {
  // The payout may still be that of the previous amount.
  if (isOutdated) return "";
  return describeLoss(
    { amount: send, priceUsd: price.from },
    { amount: receive, priceUsd: price.to },
  );
}

/** Without an amount, the user may only be looking around. */
export function findMissingFee({ typed, holding }: FormReading): SwapHolding["missingFee"] {
  return typed ? holding?.missingFee : undefined;
}

function describeSide(
  side: PairSide,
  state: FormState,
  reading: FormReading,
  page: SwapPage,
): SideFigures {
  const asset = state.pair[side];
  const coins = side === "from" ? reading.send : reading.receive;
  const priceUsd = reading.price[side];
  const isInDollars = side === "from" && state.isInDollars;
  const dollars = isInDollars && priceUsd ? dollarsOfCoins(coins, priceUsd) : "";
  // A single partner's offer is firm, so it is shown in full.
  const estimate = dollars || (reading.inner ? coins : roundForField(coins));
  const isTyped = side === (state.side === "send" ? "from" : "to");
  return {
    asset,
    assetLabel: labelAsset(asset, page),
    amount: isTyped ? state.text : estimate,
    isReadOnly: side === "to" && Boolean(reading.inner),
    worth: isInDollars
      ? coins && `≈ ${formatSwapAmount(Number(coins))} ${asset.ticker}`
      : formatApproxUsd(coins, priceUsd),
    source: describeSource(side, reading, page),
  };
}

function describeSource(side: PairSide, reading: FormReading, page: SwapPage): string {
  const { direction, holding, inner } = reading;
  if (side === "from" && direction === "out") {
    return `Available: ${groupThousands(holding?.balanceText ?? "—")}`;
  }
  const isOwn = side === "to" && (direction === "in" || inner);
  return isOwn ? `This ${NETWORKS[page.chain].name} wallet` : "External wallet";
}

function describeSendControls({ pair, side, ...state }: FormState, reading: FormReading) {
  const { direction, holding, price, isPriceDoubted } = reading;
  const isPriced = price.from !== null || isPriceDoubted;
  // Without a price, an estimate is in coins. An amount that was typed in dollars stays, and the user can still
  // switch back.
  const isInDollars = state.isInDollars && (price.from !== null || side === "send");
  const hasDollars = (isPriced || isInDollars) && !isDollarCoin(pair.from.ticker);
  const canUseMax = Boolean(holding && !holding.feePending && holding.maxAtomic > 0n);
  return {
    isInDollars: hasDollars ? isInDollars : undefined,
    areDollarsOff: isPriceDoubted && !isInDollars,
    ...(hasDollars && isPriceDoubted && { worth: describeDoubt(pair.from.ticker) }),
    ...(hasDollars && !isPriced && { worth: describeMissingPrice(pair.from.ticker) }),
    canUseMax: direction === "out" ? canUseMax : undefined,
  };
}

const describeMissingPrice = (ticker: string) =>
  `Waiting for the dollar price of ${ticker}. You can enter the amount in ${ticker} instead.`;

/** The page's own coin always names its network. Other assets do if their name doesn't make it clear. */
function labelAsset({ ticker, name, networkLabel }: SwapAsset, { chain }: SwapPage): string {
  const isOwnCoin = ticker === NETWORKS[chain].ticker;
  const isTold = (name === networkLabel && !isOwnCoin) || isSameText(networkLabel, ticker);
  return isTold ? ticker : `${ticker} (${networkLabel})`;
}

const isSameText = (a: string, b: string) => a.toUpperCase() === b.toUpperCase();

function describePayout({ pair, payout }: FormState, reading: FormReading, page: SwapPage) {
  if (reading.direction === "in") {
    return { kind: "wallet" as const, address: page.wallet.getAddress() };
  }
  const ownAddress = page.wallet.getAddress();
  return { kind: "outside" as const, ...payout, needsMemo: Boolean(pair.to.memo), ownAddress };
}

function describePayoutNote({ pair }: FormState, { direction }: FormReading, page: SwapPage) {
  if (direction === "in") return page.wallet.describeArrival?.(pair.to) ?? "";
  return pair.to.assetId === QUSD_ASSET_ID ? RECEIVER_FEE_TEXT : "";
}

function describeRefund({ refund }: FormState, { direction, quote }: FormReading) {
  // A deposit from this wallet is refunded to it, and a signed one to the account that signed it.
  if (direction === "out" || quote?.requiresExternalWallet) return undefined;
  const isRequired = Boolean(quote?.requiresRefundAddress);
  return { ...refund, isOpen: refund.isOpen || isRequired, isRequired };
}

function checkForm(state: FormState, reading: FormReading): StartCheck {
  const { pair, side, refund } = state;
  const { send, inner, quote, price } = reading;
  const unreadable = describeUnreadable(state.text);
  if (unreadable) return { note: unreadable, isError: true, canStart: false };
  const loss = describeFormLoss(reading);
  if (inner) return checkInner(state, reading, inner, loss);
  // The cost of an amount to receive is only known from quotes for that amount.
  const isCostKnown = side === "send" || !reading.isOutdated;
  return checkQuote({
    ...reading,
    send: isCostKnown ? send : "",
    ticker: pair.from.ticker,
    payoutTicker: pair.to.ticker,
    priceUsd: price.from,
    loss,
    isReduced: state.isReduced,
    isRefundMissing: reading.direction !== "out" && !refund.address.trim(),
    gasUsd: quote ? reading.gasUsdOf(quote) : 0,
  });
}

function checkInner(
  { pair, text, isInDollars }: FormState,
  { send, holding, price }: FormReading,
  { max }: InnerFigures,
  loss: string,
): StartCheck {
  const shortfall = swapShortfallNote(send, holding ?? undefined);
  if (shortfall) return { note: shortfall, isError: true, canStart: false };
  const limit = isInDollars && price.from ? dollarsOfCoins(max, price.from) : coinsOfText(max);
  const isLimited = send !== "" && text === limit;
  const limitText = `Limited to ${formatSwapAmount(Number(max))} ${pair.from.ticker} per trade.`;
  const note = [loss, isLimited && limitText].filter(Boolean).join(" ");
  return { note, isWarning: loss !== "", canStart: send !== "" };
}

function describeQuotes(
  state: FormState,
  reading: FormReading,
  surroundings: FormSurroundings,
): QuoteList {
  const { pair, problem } = state;
  const { typed, direction, isLoading, inner } = reading;
  const hint =
    direction === "out"
      ? `Enter the ${pair.from.ticker} amount you want to swap.`
      : "Enter an amount to compare live exchange rates.";
  // An offer is the best only beside another one that accepts the amount.
  const [best, next] = reading.rows;
  const isCompared =
    reading.haveAllAnswered && next !== undefined && isInRange(next, reading.sendOf(next));
  const describeRows = () =>
    inner
      ? describeInnerRow(reading, pair.to.ticker, surroundings.page)
      : reading.rows.map((row) => ({
          ...describeRow(row, state, reading, surroundings.page),
          badge: isCompared && row === best ? "Best rate" : "",
        }));
  return {
    hint: typed ? "" : hint,
    rows: typed ? describeRows() : [],
    isLoading,
    problem: problem || surroundings.problem,
    leftOut: typed && reading.isBridgeLeftOut ? BRIDGE_LEFT_OUT_TEXT : "",
  };
}

function describeInnerRow(
  { receive, price }: FormReading,
  ticker: string,
  page: SwapPage,
): QuoteRow[] {
  if (!receive || !page.inner) return [];
  const { id, terms, badge } = page.inner.provider;
  const amount = `${formatSwapAmount(Number(receive))} ${ticker}`;
  const worth = formatApproxUsd(receive, price.to);
  return [{ provider: id, terms, amount, worth, badge, isSelected: true }];
}

function describeRow(
  row: GoodQuote,
  state: FormState,
  reading: FormReading,
  page: SwapPage,
): Omit<QuoteRow, "badge"> {
  const { rowSide, price, quote } = reading;
  const { pair } = state;
  const figure = quotedFigure(row, rowSide);
  const side = rowSide === "receive" ? "from" : "to";
  const amount = `${formatSwapAmount(figure)} ${pair[side].ticker}`;
  return {
    provider: row.provider,
    terms:
      describeMissedLimit(row, reading.sendOf(row), pair.from) ||
      describeRowTerms(row, reading, page),
    amount: rowSide === "receive" ? `Send ${amount}` : amount,
    worth: formatApproxUsd(figure, price[side]),
    isSelected: row === quote,
  };
}

function describeMissedLimit(row: GoodQuote, send: string, { ticker }: SwapAsset): string {
  if (isBelowMin(row, send)) return `Min ${formatSwapAmount(row.min)} ${ticker}`;
  const isTooMuch = isAboveCeiling(row, send);
  return isTooMuch ? `Max ${formatSwapAmount(Number(ceilingOf(row)))} ${ticker}` : "";
}

function describeRowTerms(row: GoodQuote, { gasUsdOf }: FormReading, page: SwapPage): string {
  const fee = quoteFeeText(row) || (row.rateType === "float" ? "Floating rate" : "Fixed rate");
  if (!row.requiresExternalWallet) {
    return row.etaMinutes ? `${fee} · ~${row.etaMinutes} min` : fee;
  }
  const isOwn = page.bridgeSigner?.kind === "native";
  const gasUsd = gasUsdOf(row);
  const gas = gasUsd > 0 ? `${formatUsd(gasUsd, { isRough: true })} gas` : "plus Ethereum gas";
  return `${fee} · ${isOwn ? "signed from this wallet" : "requires WalletConnect"} · ${gas}`;
}

/** Pages that only swap with other networks show these in the rows and the note. */
function describeTerms(
  { pair }: FormState,
  { inner, quote }: FormReading,
  page: SwapPage,
): SwapFormFigures["terms"] {
  if (!page.inner) return [];
  const max = Number(inner ? inner.max : quote && ceilingOf(quote));
  const limit = { label: "Max", value: `${formatSwapAmount(max)} ${pair.from.ticker}` };
  const rate = inner ? inner.rate : describeRate(pair, quote);
  return [{ label: "Rate", value: rate || "—" }, ...(max > 0 ? [limit] : [])];
}

function describeRate({ from, to }: FormState["pair"], quote?: GoodQuote): string {
  const rate = quote && (quote.rate || quote.amountTo / quote.amountFrom);
  return rate ? `1 ${from.ticker} ≈ ${formatSwapAmount(rate)} ${to.ticker}` : "";
}

function describeWay(state: FormState, { inner, quote }: FormReading, page: SwapPage): string {
  if (inner) return INNER_DISCLAIMER;
  if (quote?.requiresExternalWallet && page.bridgeSigner?.kind === "walletconnect") {
    return `You'll sign this deposit in your own Ethereum wallet and pay its gas. Your ${state.pair.to.ticker} arrives in this wallet once the deposit confirms.`;
  }
  if (state.side === "receive" && state.rateType === "float") return FLOAT_HINT;
  // Where there are two ways to swap, the user is told which one this is.
  return page.inner ? EXCHANGE_DISCLAIMERS[state.rateType] : "";
}

function describeStart(
  { direction, quote }: FormReading,
  { page, isPaired }: FormSurroundings,
): string {
  if (quote?.requiresExternalWallet && page.bridgeSigner?.kind === "walletconnect") {
    return isPaired ? "Start swap" : "Connect wallet";
  }
  return direction === "out" ? "Start Exchange" : "Get deposit address";
}
