// Draws the history, one row per transfer.
import { findZanoAsset } from "../../../contract/zano-assets.js";
import { EMPTY_TEXTS } from "../../lib/history/empty-texts.js";
import { createHistoryList, type RowProps } from "../../lib/history/history-list.js";
import { HistoryRow } from "../../lib/history/history-row.js";
import { signAmount } from "../../lib/history/row-texts.js";
import { $ } from "../../lib/ui/dom.js";
import { isNodeSilent, isNodeSyncing, isWalletUnread } from "../backend/program-state.js";
import { state } from "../state.js";
import { historyFiltersActive } from "./filters.js";
import { TxDetails } from "./tx-details.js";
import { withCurrentNotes, type HistoryTxModel } from "./tx-model.js";

/**
 * Swaps are missing on purpose: `Row` passes "swap" on as the direction itself, and
 * `describeAmount` returns before it looks here.
 */
const DIRECTIONS = { sent: "out", received: "in", stake: "in" } as const;
const TONES = { Failed: "bad", Pending: "warning", Confirmed: undefined } as const;

/** Whether older transactions are still being searched. */
let isSearching = false;
/** Whether the wallet has transfers that the empty list leaves out. */
let isHiding = false;

const {
  showTransactions,
  redraw: redrawHistory,
  showRefreshing,
} = createHistoryList<HistoryTxModel>({
  listId: "history",
  Row,
  getEmptyText,
});
export { redrawHistory, showRefreshing };

export function renderHistoryModels(
  models: HistoryTxModel[],
  progress: { isSearching?: boolean; isHiding?: boolean } = {},
) {
  // Both flags must be set before the list is drawn, because `getEmptyText` reads them. A flag
  // that the caller leaves out falls back to false, so a call without `progress` also ends the
  // search message.
  ({ isSearching = false, isHiding = false } = progress);
  $("historySearching").hidden = !isSearching;
  showTransactions(models);
}

/** A new search keeps the rows until its first matches arrive, but not the last search's message. */
export function showNewSearch(): void {
  // A leftover `isHiding` does no harm here, as `getEmptyText` looks at `isSearching` first.
  isSearching = true;
  redrawHistory();
}

/**
 * The order matters. Before the wallet has been read, an empty list proves nothing, so that case
 * comes first. A running search comes before the filter text, since older transfers may still
 * match. "None" is left for the end, once nothing else explains the empty list.
 */
function getEmptyText(): string {
  if (!state.historyInitialized || isWalletUnread()) {
    return isNodeSilent() ? EMPTY_TEXTS.offline : EMPTY_TEXTS.unread;
  }
  if (isSearching) return "No matches so far.";
  if (historyFiltersActive()) return "No transactions match your filters.";
  if (isHiding) return "Your mining transactions are hidden.";
  return isNodeSyncing() ? EMPTY_TEXTS.unread : EMPTY_TEXTS.none;
}

function Row({ transaction, opening, advanced }: RowProps<HistoryTxModel>) {
  // Notes can change after the model was built, so they are looked up again at every draw. That is
  // why a redraw is all that has to follow when a note is saved.
  const model = withCurrentNotes(transaction);
  const { type } = model;
  // Green would vouch for an asset that may be worth nothing.
  const isFamiliar = model.assetIds.every(findZanoAsset);
  return (
    <HistoryRow
      direction={type === "swap" ? type : DIRECTIONS[type]}
      title={model.typeLabel}
      note={describeNote(model)}
      status={model.statusText}
      tone={TONES[model.statusLabel]}
      amount={
        <span class={isFamiliar ? undefined : "unknownAsset"} title={model.amountText}>
          {describeAmount(model)}
        </span>
      }
      time={model.date}
      notice={model.notice && <div>{model.notice}</div>}
      isReceiving={model.isReceiving}
      {...opening}
    >
      <TxDetails model={model} advanced={advanced} onNoteSaved={redrawHistory} />
    </HistoryRow>
  );
}

/** Labelled, so that someone else's text can't pass for the user's note. */
function describeNote({ type, note, coHolderNotes, message }: HistoryTxModel): string {
  // The user's own note wins, then the newest note of a co-holder, then the message. With none of
  // them the result is the empty message itself, "".
  const [newest] = coHolderNotes;
  if (note) return note;
  if (newest) return `${newest.author}: ${newest.note}`;
  return message && `${type === "sent" ? "Message" : "Message from sender"}: ${message}`;
}

function describeAmount({ type, amountText, swapFromText, swapToText }: HistoryTxModel) {
  if (type !== "swap") {
    // Only a figure gets a sign: "12.5 ZANO" goes through `signAmount`, while a bare ticker, shown
    // when an asset's decimals are unknown, or "—" stays as it is.
    const hasFigure = /^\d/.test(amountText);
    return hasFigure ? signAmount(DIRECTIONS[type], amountText) : amountText;
  }
  return (
    <>
      {swapFromText} <span aria-hidden="true">→</span> {swapToText}
    </>
  );
}
