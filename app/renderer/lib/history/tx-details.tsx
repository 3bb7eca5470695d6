// The parts of what a row of a history shows while it is open.
import { Pencil } from "lucide-static";
import type { ComponentChildren } from "preact";
import { openTxNoteDialog } from "../notes/tx-note-dialog.js";
import type { TxNotes } from "../notes/tx-notes.js";
import { copyText } from "../ui/dom.js";
import { Icon } from "../ui/icon.js";

export interface AdvancedSection {
  isOpen: boolean;
  onToggle: (isOpen: boolean) => void;
}

interface DetailProps {
  title: string;
  /** Stand behind the title. */
  buttons?: ComponentChildren;
  children: ComponentChildren;
}

interface NoteDetailProps {
  /** Without one there is nothing that a note could belong to. */
  txId: string;
  notes: TxNotes;
  /** The rows of the transaction are to be drawn again. */
  onSave: () => void;
}

interface CopyableDetailProps {
  title: string;
  text: string;
  copyLabel: string;
  /** Further buttons. */
  children?: ComponentChildren;
}

export function Detail({ title, buttons, children }: DetailProps) {
  return (
    <div class="labelled">
      <h3>
        {title} {buttons}
      </h3>
      {children}
    </div>
  );
}

export function NoteDetail({ txId, notes, onSave }: NoteDetailProps) {
  const note = notes.getTxNote(txId);
  const button = (
    <button
      class="button compact"
      type="button"
      title="Edit private note"
      aria-label="Edit private note"
      disabled={!txId}
      onClick={() => openTxNoteDialog(txId, notes, onSave)}
    >
      <Icon of={Pencil} />
    </button>
  );
  return (
    <Detail title="Note" buttons={button}>
      <p class={note ? undefined : "muted"}>{note || "No private note."}</p>
    </Detail>
  );
}

/** For what only few users look for. */
export function Advanced({
  isOpen,
  onToggle,
  children,
}: AdvancedSection & { children: ComponentChildren }) {
  return (
    <details open={isOpen} onToggle={({ currentTarget }) => onToggle(currentTarget.open)}>
      <summary>Advanced</summary>
      {children}
    </details>
  );
}

export function CopyableDetail({ title, text, copyLabel, children }: CopyableDetailProps) {
  const buttons = (
    <>
      <button
        class="button compact"
        type="button"
        disabled={!text}
        onClick={({ currentTarget }) => void copyText(text, currentTarget)}
      >
        {copyLabel}
      </button>
      {children}
    </>
  );
  return (
    <Detail title={title} buttons={buttons}>
      <p class="mono small">{text || "—"}</p>
    </Detail>
  );
}

/** Opens the transaction's page in the user's browser. */
export function ExplorerButton({ url }: { url: string }) {
  return (
    <button
      class="button compact"
      type="button"
      disabled={!url}
      onClick={() => void window.open(url)}
    >
      Open in explorer
    </button>
  );
}
