// The swap server's firm offer, and its terms once they were checked against the user's request.
import type { SwapOffer, SwapOfferRequest } from "../../../contract/records/ionic-swap.js";
import { KNOWN_ASSETS } from "../../../contract/zano-assets.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { createLogger } from "../../lib/logger.js";
import { atomicFloorFromDecimal } from "../../lib/swap/amounts.js";
import { isRecord, readNumber, readText } from "../../lib/swap/read-values.js";
import { QUSD_TICKER } from "./pairs.js";

export interface SwapLeg {
  assetId: string;
  ticker: string;
  decimals: number;
  atomic: bigint;
  /** The whole of `atomic`, as decimal text. */
  amount: string;
}

/** The terms that the confirmation shows, the wallet signs and the result reports. */
export interface SwapOfferTerms {
  readonly offerId: string;
  /** In epoch milliseconds. */
  readonly expiryTime: number;
  readonly send: Readonly<SwapLeg>;
  readonly receive: Readonly<SwapLeg>;
}

interface AskedSwap {
  offer: SwapOffer;
  sendAssetId: string;
  receiveAssetId: string;
  /** The amount that the server was asked for. */
  sendAmount: string;
}

export const NOT_CHECKED_TEXT =
  "This swap offer was not checked against the pair you chose, so nothing was signed.";
const NO_AMOUNTS_TEXT = "Swap offer is missing atomic-unit amounts";

const log = createLogger("swap");
const checkedTerms = new WeakSet<object>();

/** Only these very objects may be signed, not copies of them. */
export const isChecked = (terms: unknown) => checkedTerms.has(Object(terms) as object);

export async function requestOffer(request: SwapOfferRequest): Promise<SwapOffer> {
  const { userSendAsset, userReceiveAsset } = request;
  const isQusdPair = [userSendAsset, userReceiveAsset].includes(QUSD_TICKER);
  const offer = await (isQusdPair
    ? zano.swapRequestOffer(request)
    : zano.swapRequestOtherOffer(request));
  log.info("offer:", offer);
  return offer;
}

/** Throws a message for the user if the offer isn't what they asked for. They judge its price. */
export function checkSwapOffer(asked: AskedSwap): SwapOfferTerms {
  const { offer, sendAssetId, receiveAssetId, sendAmount } = asked;
  if (!isRecord(offer)) throw new Error("No swap offer returned");
  const [sent, received] = [findAsset(sendAssetId), findAsset(receiveAssetId)];
  if (!sent || !received || sent.assetId === received.assetId) {
    throw new Error("This wallet can't check an offer for this pair, so the swap was not started.");
  }
  if (
    readAssetId(offer.toServerAsset) !== sent.assetId ||
    readAssetId(offer.toUserAsset) !== received.assetId
  ) {
    throw new Error(
      "The swap server's offer is for different assets than the pair you chose, so the swap was not started.",
    );
  }
  const send = toLeg(sent, exactAtomicAmount(offer.toServerAmountBigInt));
  const receive = toLeg(received, exactAtomicAmount(offer.toUserAmountBigInt));
  if (send.atomic <= 0n || receive.atomic <= 0n) throw new Error(NO_AMOUNTS_TEXT);

  const askedAtomic = atomicFloorFromDecimal(sendAmount, send.decimals);
  if (askedAtomic === null || !isSameAmount(send.atomic, askedAtomic)) {
    throw new Error(
      "The swap server's offer is for a different amount than you entered, so the swap was not started.",
    );
  }
  const offerId = typeof offer.id === "number" ? String(offer.id) : readText(offer.id);
  const expiryTime = readNumber(offer.expiryTime);
  if (expiryTime <= 0) {
    throw new Error(
      "The swap server's offer doesn't say how long it is valid, so the swap was not started.",
    );
  }
  const terms = Object.freeze({ offerId, expiryTime, send, receive });
  checkedTerms.add(terms);
  return terms;
}

/** The server may truncate or round an amount, so a difference of one atomic unit is accepted. */
export function isSameAmount(atomic: bigint, entered: bigint): boolean {
  const difference = atomic - entered;
  return difference >= -1n && difference <= 1n;
}

export function findAsset(
  assetId: string,
): Pick<SwapLeg, "assetId" | "ticker" | "decimals"> | undefined {
  const id = readAssetId(assetId);
  const known = KNOWN_ASSETS[id];
  return known && { assetId: id, ticker: known.ticker, decimals: known.decimalPoint };
}

function toLeg(asset: Omit<SwapLeg, "atomic" | "amount">, atomic: bigint): Readonly<SwapLeg> {
  return Object.freeze({ ...asset, atomic, amount: atomicToDisplayString(atomic, asset.decimals) });
}

/** With a number that was rounded in transit, the wallet would sign a different amount than was agreed. */
function exactAtomicAmount(amount: unknown): bigint {
  if (typeof amount === "string" && /^\d+$/.test(amount)) return BigInt(amount);
  if (typeof amount !== "number") throw new Error(NO_AMOUNTS_TEXT);
  if (Number.isSafeInteger(amount)) return BigInt(amount);
  throw new Error("Swap offer amounts could not be read exactly, so the swap was not started.");
}

function readAssetId(value: unknown): string {
  const id = readText(value).toLowerCase();
  return /^[0-9a-f]{64}$/.test(id) ? id : "";
}
