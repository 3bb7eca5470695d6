// Building blocks for the details of an opened history row.
import { Pencil } from "lucide-static";
import type { ComponentChildren } from "preact";
import { openTxNoteDialog } from "../notes/tx-note-dialog.js";
import type { TxNotes } from "../notes/tx-notes.js";
import { copyText } from "../ui/dom.js";
import { Icon } from "../ui/icon.js";

/**
 * The caller keeps the open state, so a section that is redrawn with the same `isOpen` stays as
 * the user left it.
 */
export interface AdvancedSection {
  isOpen: boolean;
  /**
   * Gets the state after the change. The browser also fires the toggle event when a redraw changes
   * `open`, so this must cope with a value that the caller already has.
   */
  onToggle: (isOpen: boolean) => void;
}

interface DetailProps {
  title: string;
  /** Shown after the title. */
  buttons?: ComponentChildren;
  children: ComponentChildren;
}

interface NoteDetailProps {
  /** Without an id, there is nothing to attach a note to. */
  txId: string;
  notes: TxNotes;
  /** Called when the transaction's rows must be redrawn. */
  onSave: () => void;
}

interface CopyableDetailProps {
  title: string;
  text: string;
  copyLabel: string;
  /** Additional buttons. */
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

/**
 * The note is read on each draw and not kept here, so a saved text shows up only after `onSave`
 * has led to a redraw.
 */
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
  // `getTxNote` returns "" without a note, which selects both the muted style and the placeholder.
  return (
    <Detail title="Note" buttons={button}>
      <p class={note ? undefined : "muted"}>{note || "No private note."}</p>
    </Detail>
  );
}

/** Holds details that only few users need. */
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

/**
 * An empty `text` disables the copy button, so the dash shown in its place can't be copied. The
 * additional buttons in `children` stay as the caller made them.
 */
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
  // An empty `url` disables the button, as `window.open` would otherwise open a blank window.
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
