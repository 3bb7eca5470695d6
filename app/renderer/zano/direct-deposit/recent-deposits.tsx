import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { dayText } from "../../lib/amounts/time-text.js";
import { recordZavarSwap } from "../../lib/swap/tx-swaps.js";
import { refreshHistory } from "../history/refresh.js";
import { type DdSwapSummary, type DepositState, swapTexts } from "./swaps.js";

const MAX_ROWS = 6;

const STATES: Record<DepositState, { label: string; tone: string }> = {
  pending: { label: "Pending", tone: "warning" },
  settled: { label: "Deposited", tone: "" },
  refund: { label: "Refund", tone: "warning" },
  refunded: { label: "Refunded", tone: "bad" },
  failed: { label: "Failed", tone: "bad" },
  expired: { label: "Expired", tone: "bad" },
  cancelled: { label: "Cancelled", tone: "bad" },
};

/** Keyed by id and hash: the partner may report a payout before its transaction. */
const labelled = new Set<string>();

/** The latest conversions, newest first. */
export function RecentDeposits({ swaps }: { swaps: DdSwapSummary[] }) {
  if (!swaps.length) return null;
  const newestFirst = swaps.toSorted((one, other) => timeOf(other) - timeOf(one));
  return (
    <>
      <h3>Recent deposits</h3>
      <ul id="ddRecentList">
        {newestFirst.slice(0, MAX_ROWS).map((swap) => (
          <DepositRow swap={swap} />
        ))}
      </ul>
    </>
  );
}

function DepositRow({ swap }: { swap: DdSwapSummary }) {
  const { id, state, createdAt, updatedAt } = swap;
  const { label, tone } = STATES[state];
  // The partner's support asks for the id of an order that is late or went wrong.
  const isSettled = state === "settled";
  const { fromText, toText } = swapTexts(swap);
  const day = createdAt || updatedAt;
  return (
    <li>
      <div class="row">
        <div class="rowText">
          <span class="rowTitle">
            {fromText || "Deposit"} → {toText}
          </span>
          <span class="rowExplanation">
            {[day && dayText(day), isSettled ? shortenAddress(id, 5, 4) : id]
              .filter(Boolean)
              .join(" · ")}
          </span>
        </div>
        <span class={`chip ${tone}`}>{label}</span>
      </div>
    </li>
  );
}

/** Lets the history show where a deposit's qUSD came from. */
export async function labelSettledDeposits(swaps: DdSwapSummary[]): Promise<void> {
  const keyOf = ({ id, settlementHash }: DdSwapSummary) => `${id} ${settlementHash}`;
  const settled = swaps.filter(
    (swap) => swap.state === "settled" && swap.id && !labelled.has(keyOf(swap)),
  );
  if (!settled.length) return;
  for (const swap of settled) labelled.add(keyOf(swap));
  await Promise.all(
    settled.map((swap) => recordZavarSwap({ orderId: swap.id, ...swap, ...swapTexts(swap) })),
  );
  // If this fails, the periodic refresh shows the labels.
  await refreshHistory().catch(() => {});
}

const timeOf = ({ updatedAt, createdAt }: DdSwapSummary) => updatedAt || createdAt;
