import { ArrowLeftRight } from "lucide-static";
import { useState } from "preact/hooks";
import { NETWORKS } from "../../../../contract/networks.js";
import { createLogger } from "../../logger.js";
import { currentChain } from "../../page/current-chain.js";
import type { SwapHistoryEntry } from "../../swap/history-entry.js";
import { Icon } from "../../ui/icon.js";
import type { DepositPayer } from "../page.js";
import { describeEntry, SwapRow, type SwapRowFigures } from "./swap-row.js";

export interface SwapHistoryProps {
  /** The open wallet's file; "" while none is open. */
  walletFile: string;
  /** Newest first. */
  entries: readonly SwapHistoryEntry[];
  /** Whether the page also has swaps within its own network. */
  hasInnerSwaps: boolean;
  findTrouble?: DepositPayer["findTrouble"];
  /** Puts an order that is still open back on the card. */
  onOpen: (orderId: string) => void;
}

const COLLAPSED_ROWS = 10;

const log = createLogger("swap");

/** The swaps that were made on this page, with any of its network's wallets. */
export function SwapHistory(props: SwapHistoryProps) {
  const { walletFile, entries, hasInnerSwaps, findTrouble, onOpen } = props;
  const [isExpanded, setExpanded] = useState(false);
  const [openId, setOpenId] = useState("");
  const rows = entries
    .slice(0, isExpanded ? undefined : COLLAPSED_ROWS)
    .flatMap((entry) => describeSafely(entry, walletFile, findTrouble));
  return (
    <>
      <header class="cardHeader">
        <h2>Swap History</h2>
        <p class="hint">
          {hasInnerSwaps ? "Native and cross-chain" : "Cross-chain"} swaps of all your{" "}
          {NETWORKS[currentChain()].name} wallets on this computer.
        </p>
      </header>
      <ul id="swapHistoryList">
        {rows.map((row) => (
          <SwapRow
            key={row.id}
            row={row}
            isOpen={row.id === openId}
            onToggle={() => setOpenId(row.id === openId ? "" : row.id)}
            onOpenOrder={onOpen}
          />
        ))}
        {!entries.length && (
          <li class="hint emptyState">
            <Icon of={ArrowLeftRight} />
            No swaps yet. Your {hasInnerSwaps ? "native and cross-chain" : "cross-chain"} swaps will
            appear here.
          </li>
        )}
      </ul>
      {entries.length > COLLAPSED_ROWS && (
        <button
          id="btnSwapHistoryToggle"
          class="historyToggle"
          type="button"
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? "Show less" : `Show all (${entries.length})`}
        </button>
      )}
    </>
  );
}

/** An entry that can't be shown mustn't take the others with it. */
function describeSafely(...given: Parameters<typeof describeEntry>): SwapRowFigures[] {
  try {
    return [describeEntry(...given)];
  } catch (error) {
    log.warn(`swap history row skipped: ${given[0].id}`, error);
    return [];
  }
}
