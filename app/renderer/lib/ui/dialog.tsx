import type { ComponentChildren } from "preact";

interface DialogProps {
  id: string;
  title: ComponentChildren;
  text?: ComponentChildren;
  /** For what needs more room than a question. */
  isWide?: boolean;
  /** The buttons, at most one of them `primary`. One without `type="button"` closes the dialog. */
  actions: ComponentChildren;
  children?: ComponentChildren;
}

/** A modal dialog that closes without a script. Its title has the dialog's id and "Title". */
export function Dialog({ id, title, text, isWide, actions, children }: DialogProps) {
  return (
    <dialog id={id} class={isWide ? "wide" : undefined} aria-labelledby={`${id}Title`}>
      <form method="dialog">
        <div class="dialogHeader">
          <h2 id={`${id}Title`}>{title}</h2>
          {text && <p>{text}</p>}
        </div>
        {children}
        <div class="dialogButtons">{actions}</div>
      </form>
    </dialog>
  );
}
