// The list of a page's transactions. A row opens in place, and only one is open at a time, also after the
// list has been drawn again.
import { render, type ComponentChildren, type ComponentType } from "preact";
import { $ } from "../ui/dom.js";
import type { AdvancedSection } from "./tx-details.js";

export interface RowProps<Transaction> {
  transaction: Transaction;
  /** For its `HistoryRow`. */
  opening: { isOpen: boolean; onToggle: () => void };
  /** For the `Advanced` section of its details. */
  advanced: AdvancedSection;
}

interface HistoryListOptions<Transaction> {
  /** Of the `ul`. */
  listId: string;
  Row: ComponentType<RowProps<Transaction>>;
  /** In place of the rows, when there are none. */
  getEmptyText: () => string;
}

/** No two transactions that are shown together may have the same `key`. */
export function createHistoryList<Transaction extends { key: string }>({
  listId,
  Row,
  getEmptyText,
}: HistoryListOptions<Transaction>) {
  let shown: Transaction[] = [];
  let openKey = "";
  /** The rows whose "Advanced" section was open when they were last seen. */
  const openAdvanced = new Set<string>();

  const fill = (content: ComponentChildren) => render(content, $(listId));

  function showTransactions(transactions: Transaction[]): void {
    shown = transactions;
    const keys = new Set(transactions.map(({ key }) => key));
    if (!keys.has(openKey)) openKey = "";
    for (const key of openAdvanced) if (!keys.has(key)) openAdvanced.delete(key);
    redraw();
  }

  /** After something has changed that the rows read by themselves, such as a note. */
  function redraw(): void {
    if (!shown.length) return fill(<li class="hint emptyState">{getEmptyText()}</li>);
    fill(
      shown.map((transaction) => (
        <Row key={transaction.key} transaction={transaction} {...getState(transaction)} />
      )),
    );
  }

  /** In place of the rows, which come back with the next drawing. */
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
