// Swaps that never leave the wallet's own network: one partner, a firm offer, and one transaction that
// exchanges both sides. Only Zano's page has them.
import type { SwapHistoryEntry } from "../../swap/history-entry.js";
import type { AssetPair } from "./pair-rules.js";

/** Amounts are decimal strings in units of their asset. */
export interface InnerSwaps {
  covers: (pair: AssetPair) => boolean;
  /** The partner's details for the form's row. */
  provider: { id: string; terms: string; badge: string };
  /** Figures that need no request: an estimate, and the most that one swap accepts. Empty if they aren't known. */
  estimate: (pair: AssetPair, amount: string) => InnerFigures;
  /** Gets a firm offer. Rejects with an error worded for the user. */
  getOffer: (pair: AssetPair, amount: string) => Promise<InnerFigures>;
  /**
   * Gets a firm offer, asks the user to confirm it, signs the swap and hands it over. `shown` is the amount to
   * receive that the form shows: an offer that pays less isn't put up for confirmation by the same press. Never
   * rejects: every outcome goes to `report`, unless the user backs out. Awaits `beforeHandOver` right before
   * the swap can no longer be taken back.
   */
  swap: (
    pair: AssetPair,
    amount: string,
    shown: string,
    report: (progress: InnerProgress) => void,
    beforeHandOver?: (swap: SignedSwap) => Promise<void>,
  ) => Promise<InnerEnd>;
  /** Finds those swaps of unknown outcome in the history that have certainly gone through. */
  findLost: (listEntries: () => readonly SwapHistoryEntry[]) => Promise<FoundSwap[]>;
  /** Loads the limits and prices of the pairs. Rejects with an error worded for the user; earlier figures stay. */
  refresh: () => Promise<void>;
  onChange: (listener: () => void) => void;
}

export interface InnerFigures {
  receives: string;
  /** Such as "1 qUSD ≈ 0.1234 ZANO". */
  rate: string;
  /** The most that can be sent. */
  max: string;
}

/** `sent` and `received` are texts such as "1.5 ZANO". */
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
  /** The form keeps its amount, and shows another offer if there is one. */
  | { outcome: "stopped"; offer?: InnerFigures }
  /** The swap may have gone through, so the form is emptied: a single press mustn't repeat it. */
  | { outcome: "unknown" };
