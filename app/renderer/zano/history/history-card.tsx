/*
 * Lays out the history list with its search field, refresh button, mining switch and pager, but
 * attaches no handlers itself: initHistory looks the controls up by id, so the card must be in the
 * page first.
 */
import { RefreshButton, SearchField } from "../../lib/history/history-controls.js";
import { Pager } from "../../lib/history/pager.js";
import { UnknownSends } from "../../lib/send/unknown-sends.js";
import { Card } from "../../lib/ui/card.js";

/**
 * The mining switch starts checked, and initHistory copies it to state.hideMiningTxs only when it
 * changes, so both must start out equal.
 */
export function HistoryCard() {
  return (
    <Card
      title="History"
      isFlush
      actions={
        <>
          <SearchField
            id="historySearchInput"
            label="Search transactions"
            hint="Search notes, contacts, hashes…"
          />
          <RefreshButton id="btnRefreshHistory" />
        </>
      }
    >
      <UnknownSends />
      <ul id="history" />
      <p id="historySearching" class="progressLine cardBody" role="status" hidden>
        <span class="spinner" />
        Searching older transactions…
      </p>
      <div class="historyFooter">
        <label class="hint">
          <input id="hideMiningToggle" class="switch" type="checkbox" role="switch" checked />
          Hide mining txs
        </label>
        <Pager />
      </div>
    </Card>
  );
}
