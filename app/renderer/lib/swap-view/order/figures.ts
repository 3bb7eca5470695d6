// What the card of an order shows, derived from the order and from what this wallet can do about it.
import type { SwapStatusLine } from "../../swap/status-line.js";

/** What the swap's card shows. In "sign", an outside wallet makes the deposit, and then the bridge pays out. */
export type CardPhase = "form" | "deposit" | "sign" | "complete";

export interface OrderFigures {
  /** The provider's name, as the user knows it. */
  provider: string;
  /** The provider isn't answering right now, so the card may be out of date. */
  isUnanswered?: boolean;
  /** "Send the deposit", or what happens instead. */
  title: string;
  coin: { ticker: string; icon: string };
  /** Exactly what has to be sent. */
  amount: string;
  ticker: string;
  network: string;
  /** The deadline to pay; "" if nothing has to be paid. */
  payBefore: string;
  deposit: DepositFigures;
  receives: string;
  /** What the user should know about the amount of the payout; may be "". */
  payoutNote?: string;
  rate: string;
  /** `text` is shortened where a tooltip shows the full address. */
  destination: { text: string; address: string; network: string };
  /** The provider's support asks for it. */
  orderId: string;
  status: SwapStatusLine;
  /** Why this wallet can't pay the order, or how the last attempt ended. */
  payNote: string;
  /** Nothing is wrong: the order just belongs to another wallet. */
  isNoteCalm?: boolean;
  /** Missing unless this wallet can pay. */
  pay?: { label: string; isEnabled: boolean };
  leave: { label: string; isEnabled: boolean };
}

export interface DepositFigures {
  /**
   * Whether the address and the QR code are shown. If not, there is only the amount, for an order that this
   * wallet pays.
   */
  isOpen: boolean;
  canOpen: boolean;
  address: string;
  memo: string;
  altAddress: string;
  /** The warning for a user who pays by hand. */
  caution: string;
  qrText: string;
}

export interface ResultFigures {
  received: string;
  /** Only for a swap within the wallet's own network, whose `orderId` is its transaction's id. */
  sent?: string;
  provider: string;
  orderId: string;
  explorerUrl: string;
  /** Why less was paid out than promised, if nothing is wrong, and whom to ask about a payout that doesn't arrive. */
  note?: string;
  /** A reason to doubt that the payout has arrived. */
  warning?: string;
}

export interface OrderActions {
  pay: () => void;
  openDeposit: () => void;
  leave: () => void;
}
