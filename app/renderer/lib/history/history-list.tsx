// The list of a page's transactions. Rows open in place, and only one is open at a time, even after the
// list has been redrawn.
import { render, type ComponentChildren, type ComponentType } from "preact";
import { $ } from "../ui/dom.js";
import type { AdvancedSection } from "./tx-details.js";

export interface RowProps<Transaction> {
  transaction: Transaction;
  /** Props for the row's `HistoryRow`. */
  opening: { isOpen: boolean; onToggle: () => void };
  /** Props for the `Advanced` section in the row's details. */
  advanced: AdvancedSection;
}

interface HistoryListOptions<Transaction> {
  /** The id of the `ul`. */
  listId: string;
  Row: ComponentType<RowProps<Transaction>>;
  /** The text to show if there are no rows. */
  getEmptyText: () => string;
}

/** Transactions that are shown together must have different keys. */
export function createHistoryList<Transaction extends { key: string }>({
  listId,
  Row,
  getEmptyText,
}: HistoryListOptions<Transaction>) {
  let shown: Transaction[] = [];
  let openKey = "";
  /** The rows whose "Advanced" section was last left open. */
  const openAdvanced = new Set<string>();

  const fill = (content: ComponentChildren) => render(content, $(listId));

  function showTransactions(transactions: Transaction[]): void {
    shown = transactions;
    const keys = new Set(transactions.map(({ key }) => key));
    // While a wallet program restarts, there are no rows for a moment. The user may be reading one.
    if (keys.size) {
      if (!keys.has(openKey)) openKey = "";
      for (const key of openAdvanced) if (!keys.has(key)) openAdvanced.delete(key);
    }
    redraw();
  }

  /** Call this after a change to data that the rows read themselves, such as a note. */
  function redraw(): void {
    if (!shown.length) return fill(<li class="hint emptyState">{getEmptyText()}</li>);
    fill(
      shown.map((transaction) => (
        <Row key={transaction.key} transaction={transaction} {...getState(transaction)} />
      )),
    );
  }

  /** Replaces the rows until the next redraw. */
  function showRefreshing(): void {
    fill(
      <li class="emptyState" aria-label="Refreshing">
        <span class="spinner" />
      </li>,
    );
  }

  function getState({ key }: Transaction): Omit<RowProps<Transaction>, "transaction"> {
    return {
      opening: { isOpen: key === openKey, onToggle: () => toggleRow(key) },
      advanced: {
        isOpen: openAdvanced.has(key),
        onToggle: (isOpen) => void (isOpen ? openAdvanced.add(key) : openAdvanced.delete(key)),
      },
    };
  }

  function toggleRow(key: string): void {
    if (key === openKey) openAdvanced.delete(key);
    openKey = key === openKey ? "" : key;
    redraw();
  }

  return { showTransactions, redraw, showRefreshing };
}
