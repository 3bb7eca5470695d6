// What the card of an order shows, worked out from the order and from what this wallet can do about it.
import type { SwapStatusLine } from "../../swap/status-line.js";

/** Which half-page the swap's card is on: "sign" while an outside wallet makes the deposit, and the bridge its payout. */
export type CardPhase = "form" | "deposit" | "sign" | "complete";

export interface OrderFigures {
  /** Its name, as the user knows it. */
  provider: string;
  /** It doesn't tell now how the order stands: what the card says may be out of date. */
  isUnanswered?: boolean;
  /** "Send the deposit", or what happens instead. */
  title: string;
  coin: { ticker: string; icon: string };
  /** Exactly what has to be sent. */
  amount: string;
  ticker: string;
  network: string;
  /** The end of the time to pay, "" where nothing is to be paid. */
  payBefore: string;
  deposit: DepositFigures;
  receives: string;
  rate: string;
  /** Shortened where the full address is only a tip. */
  destination: { text: string; address: string };
  status: SwapStatusLine;
  /** Why this wallet doesn't pay the order, or how the last attempt ended. */
  payNote: string;
  /** Nothing is wrong: the order is only another wallet's. */
  isNoteCalm?: boolean;
  /** Only while this wallet can pay. */
  pay?: { label: string; isEnabled: boolean };
  leave: { label: string; isEnabled: boolean };
}

export interface DepositFigures {
  /** Address and QR code show; otherwise only the amount, for an order that this wallet pays. */
  isOpen: boolean;
  canOpen: boolean;
  address: string;
  memo: string;
  altAddress: string;
  /** To be heeded by whoever pays by hand. */
  caution: string;
  qrText: string;
}

export interface ResultFigures {
  received: string;
  /** Only of a swap within the wallet's own network, whose `orderId` is its transaction's. */
  sent?: string;
  provider: string;
  orderId: string;
  explorerUrl: string;
  /** What speaks against it that the payout has arrived. */
  warning?: string;
}

export interface OrderActions {
  pay: () => void;
  openDeposit: () => void;
  leave: () => void;
}
