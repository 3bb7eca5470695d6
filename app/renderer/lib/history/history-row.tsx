import { ArrowDownLeft, ArrowUpRight, Repeat } from "lucide-static";
import type { ComponentChildren } from "preact";
import { Icon } from "../ui/icon.js";

const ICONS = { in: ArrowDownLeft, out: ArrowUpRight, swap: Repeat };

const RECEIVING_TEXT = "In no block yet: the sender can still take it back";

interface HistoryRowProps {
  direction: keyof typeof ICONS;
  title: string;
  /** The second line: a note, or something else that distinguishes this payment. */
  note?: string;
  status: string;
  /** Set for a payment that hasn't settled, or never will. */
  tone?: "warning" | "bad";
  /** With sign and ticker. */
  amount: ComponentChildren;
  time: string;
  /** Always visible below the row: what the user should know about this payment, and what they can do. */
  notice?: ComponentChildren;
  /** An incoming payment is in no block yet. Its title mustn't say that it was received. */
  isReceiving?: boolean;
  isOpen?: boolean;
  /** Without this, the row doesn't open. */
  onToggle?: () => void;
  /** Shown below the row while it is open. */
  children?: ComponentChildren;
}

export function HistoryRow(props: HistoryRowProps) {
  const { direction, title, note, status, tone, amount, time, notice } = props;
  const { isReceiving, isOpen = false, onToggle, children } = props;
  const summary = (
    <>
      <span class={`disc ${direction}`}>
        <Icon of={ICONS[direction]} />
      </span>
      <span class="rowText">
        <span class="rowTitle">{title}</span>
        {note && <span class="rowExplanation">{note}</span>}
      </span>
      <span class="historyStatus">
        <span class={`chip ${tone ?? ""}`}>{status}</span>
      </span>
      <span class="rowEnd figures">
        <span class={direction === "in" ? "rowTitle good" : "rowTitle"}>{amount}</span>
        <span class="rowExplanation">{time}</span>
      </span>
    </>
  );
  return (
    <li>
      {onToggle ? (
        <button class="row historyRow" type="button" aria-expanded={isOpen} onClick={onToggle}>
          {summary}
        </button>
      ) : (
        <div class="row historyRow">{summary}</div>
      )}
      {notice && <div class="rowNotice">{notice}</div>}
      {isOpen && (
        <div class="rowDetails">
          {isReceiving && <p>{RECEIVING_TEXT}</p>}
          {children}
        </div>
      )}
    </li>
  );
}
