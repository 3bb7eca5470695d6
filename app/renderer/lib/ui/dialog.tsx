import type { ComponentChildren, TargetedSubmitEvent } from "preact";

interface DialogProps extends Omit<DialogFormProps, "onSubmit"> {
  /** For what needs more room than a question. */
  isWide?: boolean;
}

interface DialogFormProps {
  /** Of the dialog. */
  id: string;
  title: ComponentChildren;
  text?: ComponentChildren;
  /** The buttons, at most one of them `primary`. One without `type="button"` closes the dialog. */
  actions: ComponentChildren;
  /** In place of closing the dialog. */
  onSubmit?: (event: TargetedSubmitEvent<HTMLFormElement>) => void;
  children?: ComponentChildren;
}

/** A modal dialog that closes without a script. Its title has the dialog's id and "Title". */
export function Dialog({ isWide, ...form }: DialogProps) {
  const { id } = form;
  return (
    <dialog id={id} class={isWide ? "wide" : undefined} aria-labelledby={`${id}Title`}>
      <DialogForm {...form} />
    </dialog>
  );
}

/** All that a dialog holds, for one whose content changes as a whole. */
export function DialogForm({ id, title, text, actions, onSubmit, children }: DialogFormProps) {
  return (
    <form method="dialog" onSubmit={onSubmit}>
      <div class="dialogHeader">
        <h2 id={`${id}Title`}>{title}</h2>
        {text && <p>{text}</p>}
      </div>
      {children}
      <div class="dialogButtons">{actions}</div>
    </form>
  );
}
