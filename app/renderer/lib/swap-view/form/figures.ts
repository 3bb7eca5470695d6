// What the swap form shows, derived from what the user typed, the wallet and the providers' quotes.
import type { SwapRateType, SwapSide } from "../../../../contract/records/swap.js";
import type { SwapAsset } from "../../swap/swap-assets.js";
import type { InnerProgress } from "./inner-swaps.js";
import type { PairSide } from "./pair-rules.js";

export interface SwapFormFigures {
  from: SideFigures;
  to: SideFigures;
  /** Missing if the rate type can't be chosen. */
  rateType?: SwapRateType;
  /** The line beside the button that reverses the pair: loss, range, shortfall, refund or gas. */
  note: { text: string; isError: boolean; isWarning?: boolean };
  /** Set if the wallet must first get this coin, which pays the fee of every swap. */
  missingTicker?: string;
  /** "wallet" if the payout goes to this wallet. Missing for a swap within the wallet's own network. */
  payout?:
    | { kind: "wallet"; address: string }
    | {
        kind: "outside";
        address: string;
        memo: string;
        /** Whether addresses on the network can need a memo. */
        needsMemo: boolean;
        isMemoWaived?: boolean;
        error: string;
        /** This wallet's own address, which isn't offered among the user's others. */
        ownAddress?: string;
      };
  /** What the wallet that gets the payout needs besides; may be "". */
  payoutNote?: string;
  /** Where a deposit from outside is refunded to. Missing if this wallet pays the deposit. */
  refund?: { address: string; error: string; isOpen: boolean; isRequired: boolean };
  quotes: QuoteList;
  /** The swap's rate and the most that can be sent, if the quote rows don't show them. */
  terms: { label: string; value: string }[];
  /** Explains in a sentence how such a swap works. */
  disclaimer: string;
  start: {
    label: string;
    isEnabled: boolean;
    /** Whether the newest quotes are on their way after a swap couldn't start. */
    isWaiting?: boolean;
  };
  /** Only for a swap within the wallet's own network. */
  progress?: InnerProgress;
  /** True while a swap is being made, when nothing can be changed. */
  isHeld: boolean;
}

export interface SideFigures {
  asset: SwapAsset;
  /** The text on the asset's button, such as "USDT (TRC20)". */
  assetLabel: string;
  /** The text of the amount field. */
  amount: string;
  isReadOnly: boolean;
  /** What the amount is worth, shown below the field. */
  worth: string;
  /** The balance, or where the funds are, shown above the field. */
  source: string;
  /** Whether the amount is typed in dollars. Missing if the asset is a dollar itself, or has no price. */
  isInDollars?: boolean;
  /** Dollars can't be chosen while the asset's price is in doubt. */
  areDollarsOff?: boolean;
  /** Missing if the wallet doesn't hold the asset. */
  canUseMax?: boolean;
}

export interface QuoteList {
  /** Shown instead of the rows while there is no amount. */
  hint: string;
  /** Best first. */
  rows: QuoteRow[];
  isLoading: boolean;
  /** Why nothing can be swapped, or why offers are missing, shown below the rows. */
  problem: string;
  /** Points to a provider that isn't in the list, but would be with the other type of rate. */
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

/** The actions of the form's controls. */
export interface SwapFormActions {
  typeAmount: (side: SwapSide, text: string) => void;
  leaveAmount: (side: SwapSide) => void;
  toggleDollars: () => void;
  useMax: () => void;
  turnAround: () => void;
  chooseAsset: (side: PairSide) => void;
  setRateType: (rateType: SwapRateType) => void;
  selectQuote: (provider: string) => void;
  typePayout: (fields: { address?: string; memo?: string }) => void;
  /** Called when the user says that the address needs no memo, or takes that back. */
  waiveMemo: (isMemoWaived: boolean) => void;
  openRefund: () => void;
  closeRefund: () => void;
  typeRefund: (address: string) => void;
  /** Shows why a payment code doesn't fit the field that it is in. */
  refuseCode: (field: "payout" | "refund", reason: string) => void;
  /** Turns the form into the swap that brings the coin for the fee. */
  getMissingCoin: () => void;
  start: () => void;
}
