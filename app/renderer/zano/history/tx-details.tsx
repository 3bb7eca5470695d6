// The details in an opened row of the history.
import { TippedAddress } from "../../lib/addresses/tipped-address.js";
import {
  Advanced,
  CopyableDetail,
  Detail,
  NoteDetail,
  type AdvancedSection,
} from "../../lib/history/tx-details.js";
import { Summary } from "../../lib/ui/summary.js";
import { txNotes } from "../notes/own-notes.js";
import { messageMatchesNote } from "./tx-comment.js";
import type { HistoryTxModel } from "./tx-model.js";

interface TxDetailsProps {
  model: HistoryTxModel;
  advanced: AdvancedSection;
  /**
   * Must redraw the row, because the message below is compared with the note.
   */
  onNoteSaved: () => void;
}

export function TxDetails({ model, advanced, onNoteSaved }: TxDetailsProps) {
  const { hasCounterparty, feeText, date, swapId, txHash, explorerUrl } = model;
  // Without a counterparty, `model.counterparty` is "Unknown", so the whole row is left out rather
  // than showing that word.
  const counterparty = {
    label: "Counterparty",
    value: <TippedAddress address={model.counterpartyAddress}>{model.counterparty}</TippedAddress>,
  };
  return (
    <>
      <Summary
        rows={[
          ...(hasCounterparty ? [counterparty] : []),
          { label: "Fee", value: feeText },
          { label: "Date", value: date || "—" },
        ]}
      />
      <NoteDetail txId={txHash} notes={txNotes} onSave={onNoteSaved} />
      <CoHolderNotes {...model} />
      <Message {...model} />
      <Advanced {...advanced}>
        {swapId && (
          <CopyableDetail title="Exchange ID" text={swapId} copyLabel="Copy exchange ID" />
        )}
        <CopyableDetail title="Transaction hash" text={txHash} copyLabel="Copy hash" />
        <CopyableDetail title="Explorer URL" text={explorerUrl} copyLabel="Copy explorer link" />
      </Advanced>
    </>
  );
}

function CoHolderNotes({ coHolderNotes }: HistoryTxModel) {
  // The author serves as the key below, which relies on one note per author.
  if (!coHolderNotes.length) return null;
  return (
    <Detail title="Notes from other seed holders">
      {coHolderNotes.map(({ author, note }) => (
        <p key={author}>
          <b>{author}</b> {note}
        </p>
      ))}
    </Detail>
  );
}

/**
 * An unreadable message arrives as "" with `messageUnreadable` set, so both are checked: testing
 * the text alone would drop the explanation.
 */
function Message({ type, message, messageUnreadable, note }: HistoryTxModel) {
  if (!message && !messageUnreadable) return null;
  // Only a sent message is compared with the note. If the user sent "rent May" and noted the same,
  // repeating it would add nothing; a stranger's message is shown in full even if it equals the
  // note.
  const isSent = type === "sent";
  let text = message;
  if (messageUnreadable) text = "Encrypted for a different wallet, so it can't be read here.";
  else if (isSent && messageMatchesNote(message, note)) text = "Same as your note";
  // Text that differs from `message` is the wallet's own wording, and the muted style sets it
  // apart from what was really written.
  return (
    <Detail title={isSent ? "Message sent to recipient" : "Message from sender"}>
      <p class={text === message ? undefined : "muted"}>{text}</p>
    </Detail>
  );
}
