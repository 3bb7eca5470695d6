import type { ComponentChildren } from "preact";

interface DialogContentProps {
  /** Of the dialog. */
  id: string;
  title: ComponentChildren;
  text?: ComponentChildren;
  /** The buttons, at most one of them `primary`. One without `type="button"` closes the dialog. */
  actions?: ComponentChildren;
  children?: ComponentChildren;
}

interface DialogProps extends DialogContentProps {
  /** For what needs more room than a question. */
  isWide?: boolean;
}

/** A modal dialog that closes without a script. Its title has the dialog's id and "Title". */
export function Dialog({ isWide, ...content }: DialogProps) {
  const { id } = content;
  return (
    <dialog id={id} class={isWide ? "wide" : undefined} aria-labelledby={`${id}Title`}>
      <DialogContent {...content} />
    </dialog>
  );
}

/** For a dialog that shows one thing after the other. */
export function DialogContent({ id, title, text, actions, children }: DialogContentProps) {
  return (
    <form method="dialog">
      <div class="dialogHeader">
        <h2 id={`${id}Title`}>{title}</h2>
        {text && <p>{text}</p>}
      </div>
      {children}
      {actions && <div class="dialogButtons">{actions}</div>}
    </form>
  );
}
