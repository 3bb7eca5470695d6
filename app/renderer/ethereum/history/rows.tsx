// Draws the active account's history: payments of ether and tokens, and contract calls.
import { ETHEREUM_EXPLORER_URL } from "../../../contract/build-settings.js";
import type {
  EthereumHistory,
  EthereumHistoryRow,
  UnlistedToken,
} from "../../../contract/records/ethereum.js";
import { NamedAddress } from "../../lib/contacts/named-address.js";
import { EMPTY_TEXTS } from "../../lib/history/empty-texts.js";
import { createHistoryList, type RowProps } from "../../lib/history/history-list.js";
import { HistoryRow } from "../../lib/history/history-row.js";
import { initPagedHistory } from "../../lib/history/pager.js";
import {
  Advanced,
  CopyableDetail,
  ExplorerButton,
  NoteDetail,
} from "../../lib/history/tx-details.js";
import { createListeners } from "../../lib/listeners.js";
import { createLogger } from "../../lib/logger.js";
import { initTxNoteDialog } from "../../lib/notes/tx-note-dialog.js";
import { $, setText } from "../../lib/ui/dom.js";
import { Summary } from "../../lib/ui/summary.js";
import { onEthState } from "../current-record.js";
import { contactStore } from "../send/contacts.js";
import { currentSession, onSessionChange, state } from "../state.js";
import { hasHarmlessName } from "../token-name.js";
import { txNotes } from "../tx-notes.js";
import { describeRow } from "./row-words.js";

type Transaction = EthereumHistoryRow & { key: string };

/** How complete the last answer was. Null before the first answer. */
type Coverage = Pick<EthereumHistory, "unavailable" | "degraded"> | null;

/** Only the history service is down. */
const UNAVAILABLE_TEXT =
  "Transaction history is temporarily unavailable. Your balance and sends are unaffected — history will return automatically.";

const NONE_LISTED_TEXT = "No transactions with ETH or the tokens on your list yet.";

/** The history's service can be behind the balance. */
const UNLISTED_INCOME_TEXT =
  "A new payment can take a minute to appear. ETH from a contract isn't listed here, but is in your balance.";

const log = createLogger("ethereum");
const listeners = createListeners("history");

/** Called when the rows have changed. */
export const onHistoryChange = listeners.add;

let coverage: Coverage = null;

const { showTransactions, redraw } = createHistoryList<Transaction>({
  listId: "historyList",
  Row,
  getEmptyText() {
    if (coverage && !coverage.unavailable) {
      const text = hasHiddenTransfers() ? NONE_LISTED_TEXT : EMPTY_TEXTS.none;
      return state.balanceWei ? `${text} ${UNLISTED_INCOME_TEXT}` : text;
    }
    const { lastError, isWaitingForBlock, wrongDate } = state.lastEthState ?? {};
    if (lastError && !isWaitingForBlock) return wrongDate ?? EMPTY_TEXTS.offline;
    return coverage && !isWaitingForBlock ? UNAVAILABLE_TEXT : "Loading transactions…";
  },
});

let showHistory = showTransactions;

export function initHistory(): void {
  showHistory = initPagedHistory(showTransactions);
  initTxNoteDialog(onSessionChange);
  contactStore.onContactsChanged(redraw);
  onSessionChange(() => renderHistory([], null));
  // A payment to a known token's contract shows as a call of it, so the rows depend on the list.
  onEthState(redraw);
  renderHistory([], null);
}

/** Throws if there is no answer; the rows then stay as they are. */
export async function refreshHistory(): Promise<void> {
  const isCurrent = currentSession();
  try {
    const answer = await eth.history();
    await moveNotes(answer.rows).catch((error) => log.warn("moving a note failed:", error));
    // The engine answers for the account that was active when it got the request.
    if (!isCurrent() || answer.accountIndex !== state.activeAccountIndex) return;
    if (answer.unavailable) log.warn("history unavailable:", describeTrouble(answer));
    renderHistory(answer.rows, answer, answer.unlistedTokens);
  } catch (error) {
    if (isCurrent() && !coverage) renderHistory([], { unavailable: true });
    throw error;
  }
}

function renderHistory(
  rows: EthereumHistoryRow[],
  answered: Coverage,
  unlistedTokens: UnlistedToken[] = [],
): void {
  coverage = answered;
  Object.assign(state, { history: rows, unlistedTokens });
  $("hiddenTransfers").hidden = !hasHiddenTransfers();
  const notice = rows.length ? historyNotice() : "";
  setText($("historyNotice"), notice);
  $("historyNotice").hidden = !notice;
  $("historyNotice").classList.toggle("warning", coverage?.unavailable === true);
  showHistory(withKeys(rows));
  listeners.tell();
}

/** Without the spam filter, all transfers show. Fakes alone aren't worth a word. */
function hasHiddenTransfers(): boolean {
  const shown = new Set(state.history.map(({ contractAddress }) => contractAddress));
  return state.unlistedTokens.some(
    (token) => hasHarmlessName(token) && !shown.has(token.address.toLowerCase()),
  );
}

/** A payment that another wallet repeated has another hash than the one that its note was saved for. */
async function moveNotes(rows: readonly EthereumHistoryRow[]): Promise<void> {
  for (const { hash, sentAs = "" } of rows) await txNotes.moveTxNote(sentAs, hash);
}

/** Finds a payment by the hash that this wallet gave it. */
export function findPayment(txId: string): EthereumHistoryRow | undefined {
  return state.history.find(({ hash, sentAs }) => hash === txId || sentAs === txId);
}

/** One transaction can have two rows: a token payment, and the ether that it moved. */
function withKeys(rows: readonly EthereumHistoryRow[]): Transaction[] {
  const counts = new Map<string, number>();
  return rows.map((row) => {
    const nth = counts.get(row.hash) ?? 0;
    counts.set(row.hash, nth + 1);
    return { ...row, key: `${row.hash}:${nth}` };
  });
}

function historyNotice(): string {
  const { unavailable = false, degraded = false } = coverage ?? {};
  if (!unavailable) return degraded ? "Showing recent activity only." : "";
  const shown = degraded ? "recent on-chain" : "local";
  return `History service unreachable — showing ${shown} activity only.`;
}

function describeTrouble({ reason = "unknown", rateLimited, fromCache }: EthereumHistory): string {
  return [reason, rateLimited && " (rate limited)", fromCache && " — showing last-good rows"]
    .filter(Boolean)
    .join("");
}

/** Returns "" on a network that the explorer doesn't cover. */
export function txExplorerUrl(hash: string): string {
  if (!hash || state.lastEthState?.network === "sepolia") return "";
  return `${ETHEREUM_EXPLORER_URL}/tx/${encodeURIComponent(hash)}`;
}

function Row({ transaction, opening, advanced }: RowProps<Transaction>) {
  const { hash, direction, confirmations } = transaction;
  const words = describeRow(transaction, state.tokens, state.unlistedTokens);
  const explorerUrl = txExplorerUrl(hash);
  const counterparty = <NamedAddress address={words.counterparty} store={contactStore} />;
  return (
    <HistoryRow
      direction={direction === "in" ? "in" : "out"}
      title={words.title}
      note={txNotes.getTxNote(hash)}
      status={words.status}
      tone={words.tone}
      amount={words.amount}
      time={words.time}
      notice={words.notice && <div>{words.notice}</div>}
      {...opening}
    >
      <Summary
        rows={[
          { label: "Confirmations", value: confirmations },
          { label: words.counterpartyLabel, value: counterparty },
          { label: "Status", value: words.status },
          ...(words.fee ? [{ label: "Network fee", value: words.fee }] : []),
        ]}
      />
      <NoteDetail txId={hash} notes={txNotes} onSave={redraw} />
      <Advanced {...advanced}>
        <CopyableDetail title="Transaction hash" text={hash} copyLabel="Copy hash" />
        <CopyableDetail title="Explorer URL" text={explorerUrl} copyLabel="Copy explorer link">
          <ExplorerButton url={explorerUrl} />
        </CopyableDetail>
      </Advanced>
    </HistoryRow>
  );
}
