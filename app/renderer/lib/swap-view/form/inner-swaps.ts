// Swaps that never leave the wallet's own network: one partner, a firm offer, and one transaction in which both
// sides change hands. Zano's page has them.
import type { SwapHistoryEntry } from "../../swap/history-entry.js";
import type { AssetPair } from "./pair-rules.js";

/** Amounts are decimal text in units of their asset. */
export interface InnerSwaps {
  covers: (pair: AssetPair) => boolean;
  /** Of the form's line for such a swap. */
  provider: { id: string; terms: string; badge: string };
  /** What is known without asking: an estimate, and the most that one swap takes. Empty where it isn't known. */
  estimate: (pair: AssetPair, amount: string) => InnerFigures;
  /** A firm offer; fails with a sentence for the user. */
  getOffer: (pair: AssetPair, amount: string) => Promise<InnerFigures>;
  /**
   * Asks, signs and hands over. `shown` is what the form shows to come in: an offer that pays less is never put up
   * for confirmation at the same press. Never fails: every end is told through `report`, but for that of a user who
   * backs out. Waits for `beforeHandOver` right before the swap can't be taken back any more.
   */
  swap: (
    pair: AssetPair,
    amount: string,
    shown: string,
    report: (progress: InnerProgress) => void,
    beforeHandOver?: (swap: SignedSwap) => Promise<void>,
  ) => Promise<InnerEnd>;
  /** Those swaps of unknown outcome in the history that are certain to have gone through. */
  findLost: (listEntries: () => readonly SwapHistoryEntry[]) => Promise<FoundSwap[]>;
  /** Asks for the pairs' limits and prices. Fails with a sentence for the user; what was known stays. */
  refresh: () => Promise<void>;
  onChange: (listener: () => void) => void;
}

export interface InnerFigures {
  receives: string;
  /** As "1 qUSD ≈ 0.1234 ZANO". */
  rate: string;
  /** Of the amount to send. */
  max: string;
}

/** Both sides as "1.5 ZANO". */
export interface SignedSwap {
  walletFile: string;
  sent: string;
  received: string;
}

/** `id` is that of the swap's entry in the history. */
export type FoundSwap = Pick<SwapHistoryEntry, "id" | "txId" | "explorerUrl">;

export interface InnerProgress {
  state: "active" | "done" | "error" | "unknown";
  text: string;
}

export type InnerEnd =
  | { outcome: "sent"; txId: string; explorerUrl: string; sent: string; received: string }
  /** The form keeps its amount, and shows another offer when there is one. */
  | { outcome: "stopped"; offer?: InnerFigures }
  /** It may have gone through: the form is emptied, so that no single press repeats it. */
  | { outcome: "unknown" };
