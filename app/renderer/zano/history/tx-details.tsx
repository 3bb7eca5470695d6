// What a row of the history shows when it is open.
import { Pencil } from "lucide-static";
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { setAddressTip } from "../../lib/addresses/address-tip.js";
import { copyText } from "../../lib/ui/dom.js";
import { Icon } from "../../lib/ui/icon.js";
import { Summary } from "../../lib/ui/summary.js";
import { messageMatchesNote } from "./tx-comment.js";
import type { HistoryTxModel } from "./tx-model.js";

interface BlockProps {
  title: string;
  /** Stands behind the title. */
  button?: ComponentChildren;
  children: ComponentChildren;
}

interface TxDetailsProps {
  model: HistoryTxModel;
  onEditNote: () => void;
  isAdvancedOpen: boolean;
  onToggleAdvanced: (isOpen: boolean) => void;
}

export function TxDetails({ model, onEditNote, isAdvancedOpen, onToggleAdvanced }: TxDetailsProps) {
  const { hasCounterparty, feeText, dateLong, txHash, explorerUrl } = model;
  const counterparty = { label: "Counterparty", value: <Counterparty {...model} /> };
  return (
    <>
      <Summary
        rows={[
          ...(hasCounterparty ? [counterparty] : []),
          { label: "Fee", value: feeText },
          { label: "Date", value: dateLong || "—" },
        ]}
      />
      <Note {...model} onEdit={onEditNote} />
      <Message {...model} />
      <details
        open={isAdvancedOpen}
        onToggle={({ currentTarget }) => onToggleAdvanced(currentTarget.open)}
      >
        <summary>Advanced</summary>
        <Copyable title="Transaction hash" text={txHash} copyLabel="Copy hash" />
        <Copyable title="Explorer URL" text={explorerUrl} copyLabel="Copy explorer link" />
      </details>
    </>
  );
}

function Counterparty({ counterparty, counterpartyAddress }: HistoryTxModel) {
  const element = useRef<HTMLSpanElement>(null);
  useLayoutEffect(
    () => setAddressTip(element.current!, counterpartyAddress),
    [counterpartyAddress],
  );
  return <span ref={element}>{counterparty}</span>;
}

function Note({ note, txHash, onEdit }: HistoryTxModel & { onEdit: () => void }) {
  const button = (
    <button
      class="button compact"
      type="button"
      title="Edit private note"
      aria-label="Edit private note"
      disabled={!txHash}
      onClick={onEdit}
    >
      <Icon of={Pencil} />
    </button>
  );
  return (
    <Block title="Note" button={button}>
      <p class={note ? undefined : "muted"}>{note || "No private note."}</p>
    </Block>
  );
}

function Block({ title, button, children }: BlockProps) {
  return (
    <div class="labelled">
      <h3>
        {title} {button}
      </h3>
      {children}
    </div>
  );
}

function Message({ type, message, messageUnreadable, note }: HistoryTxModel) {
  if (!message && !messageUnreadable) return null;
  const isSent = type === "sent";
  let text = message;
  if (messageUnreadable) text = "Encrypted for a different wallet, so it can't be read here.";
  else if (isSent && messageMatchesNote(message, note)) text = "Same as your note";
  return (
    <Block title={isSent ? "Message sent to recipient" : "Message from sender"}>
      <p class={text === message ? undefined : "muted"}>{text}</p>
    </Block>
  );
}

function Copyable({ title, text, copyLabel }: { title: string; text: string; copyLabel: string }) {
  const button = (
    <button
      class="button compact"
      type="button"
      disabled={!text}
      onClick={({ currentTarget }) => void copyText(text, currentTarget)}
    >
      {copyLabel}
    </button>
  );
  return (
    <Block title={title} button={button}>
      <p class="mono small">{text || "—"}</p>
    </Block>
  );
}
