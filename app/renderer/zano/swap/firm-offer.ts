// An offer for what the swap form contains, and how long it can be used.
import { atomicToDisplayString, parseAmountToAtomic } from "../../lib/amounts/currency.js";
import { EXPIRED_ON_ARRIVAL_TEXT } from "../../lib/swap/expired-on-arrival.js";
import type { AssetPair } from "../../lib/swap-view/form/pair-rules.js";
import { checkSwapOffer, findAsset, requestOffer, type SwapOfferTerms } from "./offer.js";

export interface FirmOffer {
  terms: SwapOfferTerms;
  /** The amount that the server was asked for. */
  sendAmount: string;
  /** 0 or less once the offer has expired. */
  getMsLeft: () => number;
  /** Whether it can be used now, with enough time left to read the confirmation. */
  isGoodFor: (pair: AssetPair, amount: string) => boolean;
}

const REUSE_MS = 10_000;
const READING_TIME_MS = 15_000;

/** Throws the server's error, or one that says what is wrong with its offer. */
export async function requestFirmOffer(pair: AssetPair, amount: string): Promise<FirmOffer> {
  const sendAmount = toSendAmount(pair, amount);
  const offer = await requestOffer({
    userSendAsset: pair.from.ticker,
    userReceiveAsset: pair.to.ticker,
    userSendAmount: sendAmount,
  });
  const terms = checkSwapOffer({
    offer,
    sendAssetId: pair.from.assetId ?? "",
    receiveAssetId: pair.to.assetId ?? "",
    sendAmount,
  });

  const receivedAt = performance.now();
  const getAgeMs = () => performance.now() - receivedAt;
  const lastsMs = terms.expiryTime - Date.now();
  if (lastsMs <= 0) throw new Error(EXPIRED_ON_ARRIVAL_TEXT);
  // The system clock can be set back, and the monotonic one stands still while the computer sleeps.
  const getMsLeft = () => Math.min(terms.expiryTime - Date.now(), lastsMs - getAgeMs());
  return {
    terms,
    sendAmount,
    getMsLeft,
    isGoodFor: (wanted, wantedAmount) =>
      getAgeMs() < REUSE_MS &&
      getMsLeft() > READING_TIME_MS &&
      wanted.from.assetId === pair.from.assetId &&
      wanted.to.assetId === pair.to.assetId &&
      toSendAmount(wanted, wantedAmount) === sendAmount,
  };
}

/** Exactly the typed amount, as far as the asset's decimals allow. */
function toSendAmount({ from }: AssetPair, amount: string): string {
  const decimals = findAsset(from.assetId ?? "")?.decimals;
  return atomicToDisplayString(parseAmountToAtomic(amount, decimals), decimals);
}
