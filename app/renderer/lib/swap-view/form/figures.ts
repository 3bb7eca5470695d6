// What the swap form shows, worked out from what the user typed, the wallet and the providers' quotes.
import type { SwapRateType, SwapSide } from "../../../../contract/records/swap.js";
import type { SwapAsset } from "../../swap/swap-assets.js";
import type { InnerProgress } from "./inner-swaps.js";
import type { PairSide } from "./pair-rules.js";

export interface SwapFormFigures {
  from: SideFigures;
  to: SideFigures;
  /** None where the rate can't be chosen. */
  rateType?: SwapRateType;
  /** The line beside the button that turns the pair around: range, shortfall, refund or gas. */
  note: { text: string; isError: boolean };
  /** "wallet" when the payout comes to this wallet. None for a swap within the wallet. */
  payout?:
    | { kind: "wallet"; address: string }
    | {
        kind: "outside";
        address: string;
        memo: string;
        needsMemo: boolean;
        error: string;
        /** Of this wallet, which isn't offered among the user's others. */
        ownAddress?: string;
      };
  /** Where a deposit from outside goes back to. None when this wallet pays it. */
  refund?: { address: string; error: string; isOpen: boolean; isRequired: boolean };
  quotes: QuoteList;
  /** The swap's rate and the most that can be sent, where no row of the quotes tells them. */
  terms: { label: string; value: string }[];
  /** How such a swap works, in a sentence. */
  disclaimer: string;
  start: { label: string; isEnabled: boolean };
  /** Of a swap within the wallet's own network. */
  progress?: InnerProgress;
  /** Nothing can be changed while a swap is being made. */
  isHeld: boolean;
}

export interface SideFigures {
  asset: SwapAsset;
  /** On the asset's button, as "USDT (TRC20)". */
  assetLabel: string;
  /** Of the amount field. */
  amount: string;
  isReadOnly: boolean;
  /** Below the field: what the amount is worth. */
  worth: string;
  /** Above it: the balance, or where the funds are. */
  source: string;
  /** Whether dollars are typed. None where the asset is a dollar itself, or has no price. */
  isInDollars?: boolean;
  /** Dollars can't be chosen while their price is doubted. */
  areDollarsOff?: boolean;
  /** None where the wallet doesn't hold the asset. */
  canUseMax?: boolean;
}

export interface QuoteList {
  /** Stands in place of the rows before there is an amount. */
  hint: string;
  /** The best first. */
  rows: QuoteRow[];
  isLoading: boolean;
  /** Why nothing can be swapped, below the rows. */
  problem: string;
  /** Who isn't among them, but would be with the other type of rate. */
  leftOut: string;
}

export interface QuoteRow {
  provider: string;
  /** Fee, time or gas. */
  terms: string;
  amount: string;
  worth: string;
  badge: string;
  isSelected: boolean;
}

/** What the form's controls call. */
export interface SwapFormActions {
  typeAmount: (side: SwapSide, text: string) => void;
  leaveAmount: (side: SwapSide) => void;
  /** By the mouse wheel, where the page has that. */
  stepAmount?: (isUp: boolean) => void;
  toggleDollars: () => void;
  useMax: () => void;
  turnAround: () => void;
  chooseAsset: (side: PairSide) => void;
  setRateType: (rateType: SwapRateType) => void;
  selectQuote: (provider: string) => void;
  typePayout: (fields: { address?: string; memo?: string }) => void;
  openRefund: () => void;
  closeRefund: () => void;
  typeRefund: (address: string) => void;
  /** Shows why a payment code doesn't fit the field in which it stands. */
  refuseCode: (field: "payout" | "refund", reason: string) => void;
  start: () => void;
}
