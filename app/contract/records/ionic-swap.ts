// Requests to the stablecoin's swap server and its answers, with the names that the server uses. The answers are
// passed on unchecked: a page checks what it reads.

/** An integer beyond the exact range of numbers is a string of its digits. */
export type ServerNumber = number | string;

/** An asset that can be swapped for qUSD and back. */
export interface PossibleSwap {
  assetName: string;
  /** The price of one unit, in qUSD: for a user who buys the asset, and for one who sells it. */
  spotPriceSell: ServerNumber;
  spotPriceBuy: ServerNumber;
  /** The most in one swap, in qUSD: for a user who buys the asset, and for one who sells it. */
  maxSwapAmountQusdBuy: ServerNumber;
  maxSwapAmountQusdSell: ServerNumber;
}

/** A pair without qUSD. It can be swapped both ways and is listed once. */
export interface PossibleOtherSwap {
  assetName: string;
  assetNameCounter: string;
  /** The price of one unit, in the counter asset: for a user who sells the asset, and for one who buys it. */
  spotPriceSell: ServerNumber;
  spotPriceBuy: ServerNumber;
  /** The most in one swap: in the asset for a user who buys it, in the counter asset for one who sells it. */
  maxSwapAmountBuy: ServerNumber;
  maxSwapAmountSell: ServerNumber;
}

/** Assets are named by their tickers. One of the amounts is required. */
export interface SwapOfferRequest {
  userSendAsset: string;
  userReceiveAsset: string;
  userSendAmount?: ServerNumber;
  userWantAmount?: ServerNumber;
}

/** A firm price for a short time. */
export interface SwapOffer {
  id: ServerNumber;
  /** In milliseconds since the epoch, on this computer's clock even if that is wrong. */
  expiryTime: ServerNumber;
  /** What the user pays and gets: ids of assets, and amounts in their smallest units. */
  toServerAsset: string;
  toServerAmountBigInt: ServerNumber;
  toUserAsset: string;
  toUserAmountBigInt: ServerNumber;
}

/** An offer with what the user's wallet has signed for it. */
export interface SwapAcceptance {
  id: string;
  rawProposalHex: string;
}
