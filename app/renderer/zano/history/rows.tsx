// Draws the history, one row a transfer. A row opens in place, and only one is open at a time.
import { render, type ComponentChildren } from "preact";
import { HistoryRow } from "../../lib/history/history-row.js";
import { $ } from "../../lib/ui/dom.js";
import { historyFiltersActive } from "./filters.js";
import { TxDetails } from "./tx-details.js";
import { withCurrentNote, type HistoryTxModel } from "./tx-model.js";
import { openTxNoteDialog } from "./tx-notes-dialog.js";

const DIRECTIONS = { sent: "out", received: "in", stake: "in", swap: "swap" } as const;
const SIGNS = { sent: "−", received: "+", stake: "+" };
const TONES = { Failed: "bad", Pending: "warning", Confirmed: undefined } as const;

let shown: HistoryTxModel[] = [];
let openKey = "";
/** The rows whose "Advanced" section was open when they were last seen. */
const openAdvanced = new Set<string>();

export function redrawHistory(): void {
  if (shown.length) return fill(shown.map((model) => <Row key={model.key} model={model} />));
  const text = historyFiltersActive()
    ? "No transactions match your filters."
    : "No transactions (or not synced yet).";
  fill(<li class="hint emptyState">{text}</li>);
}

/** In place of the rows, which come back with the next drawing. */
export function showRefreshing(): void {
  fill(
    <li class="emptyState" aria-label="Refreshing">
      <span class="spinner" />
    </li>,
  );
}

export function renderHistoryModels(models: HistoryTxModel[]): void {
  shown = models;
  const keys = new Set(models.map(({ key }) => key));
  if (!keys.has(openKey)) openKey = "";
  for (const key of openAdvanced) if (!keys.has(key)) openAdvanced.delete(key);
  redrawHistory();
}

/** After the transaction's note has changed. */
export function repaintTxNoteRows(txHash: string): void {
  shown = shown.map((model) => (model.txHash === txHash ? withCurrentNote(model) : model));
  redrawHistory();
}

function fill(content: ComponentChildren): void {
  const list = $("history");
  render(content, list);
}

function Row({ model }: { model: HistoryTxModel }) {
  const { key, type, statusLabel, note, message } = model;
  return (
    <HistoryRow
      direction={DIRECTIONS[type]}
      title={model.typeLabel}
      // Labelled, so that a stranger's message can't pass for the user's note.
      note={note || (message && `Message: ${message}`)}
      status={model.statusText}
      tone={TONES[statusLabel]}
      amount={<span title={model.amountText}>{describeAmount(model)}</span>}
      time={model.dateShort}
      isOpen={key === openKey}
      onToggle={() => toggleRow(key)}
    >
      <TxDetails
        model={model}
        onEditNote={() => openTxNoteDialog(model.txHash, () => repaintTxNoteRows(model.txHash))}
        isAdvancedOpen={openAdvanced.has(key)}
        onToggleAdvanced={(isOpen) => toggleAdvanced(key, isOpen)}
      />
    </HistoryRow>
  );
}

function describeAmount({ type, amountText, swapFromText, swapToText }: HistoryTxModel) {
  if (type !== "swap") return amountText === "—" ? amountText : SIGNS[type] + amountText;
  return (
    <>
      {swapFromText} <span aria-hidden="true">→</span> {swapToText}
    </>
  );
}

function toggleRow(key: string): void {
  if (key === openKey) openAdvanced.delete(key);
  openKey = key === openKey ? "" : key;
  redrawHistory();
}

function toggleAdvanced(key: string, isOpen: boolean): void {
  if (isOpen) openAdvanced.add(key);
  else openAdvanced.delete(key);
}
