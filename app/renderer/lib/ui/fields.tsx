import type { ComponentChildren, PartialInputHTMLAttributes } from "preact";

interface FieldProps extends PartialInputHTMLAttributes<HTMLInputElement> {
  id: string;
  label: ComponentChildren;
  /** Stands at the end of the label's line. */
  beside?: ComponentChildren;
  /** More than one makes a text area. */
  lines?: number;
  /** Compact buttons and figures that stand in the field, behind its text. */
  actions?: ComponentChildren;
  /** Explains the field, below it. */
  hint?: ComponentChildren;
  /** Of the line below the field that says what is wrong with it, hidden while empty. */
  messageId?: string;
}

/** A labelled text field. What isn't named here goes to the input itself. */
export function TextField(props: FieldProps) {
  const { label, beside, lines, actions, hint, messageId, ...input } = props;
  const { id } = input;
  // What an input and a text area accept is alike, but typed apart.
  const attributes: object = {
    spellcheck: false,
    autocomplete: "off",
    "aria-describedby": [hint && `${id}Hint`, messageId].filter(Boolean).join(" ") || undefined,
    ...input,
  };
  return (
    <div class="field">
      <label for={id}>{label}</label>
      {beside}
      <div class="input">
        {lines ? <textarea rows={lines} {...attributes} /> : <input type="text" {...attributes} />}
        {actions}
      </div>
      {hint && (
        <p id={`${id}Hint`} class="hint">
          {hint}
        </p>
      )}
      {messageId && <p id={messageId} class="error" role="alert" hidden />}
    </div>
  );
}

interface SecretFieldProps extends Omit<FieldProps, "lines" | "actions" | "type"> {
  /** Of the button that shows what is typed. The page switches the field's `type`. */
  revealId?: string;
}

export function SecretField({ revealId, ...field }: SecretFieldProps) {
  const reveal = revealId && (
    <button
      id={revealId}
      class="button compact reveal"
      type="button"
      aria-label="Show password"
      title="Show password"
    >
      <span class="whileHidden">Show</span>
      <span class="whileShown">Hide</span>
    </button>
  );
  return <TextField type="password" autocomplete="new-password" actions={reveal} {...field} />;
}

/** A labelled dropdown, which the page fills with `showDropdown`. */
export function SelectField({ id, label }: { id: string; label: string }) {
  return (
    <div class="field">
      <span class="label">{label}</span>
      <div id={id} class="assetDropdownWrapper" role="group" aria-label={label} />
    </div>
  );
}
