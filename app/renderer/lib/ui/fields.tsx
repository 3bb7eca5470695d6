import type { ComponentChildren, PartialInputHTMLAttributes } from "preact";

interface FieldProps extends PartialInputHTMLAttributes<HTMLInputElement> {
  id: string;
  label: ComponentChildren;
  /** Shown at the end of the label's line. */
  beside?: ComponentChildren;
  /** Makes the field a text area with this many lines. */
  lines?: number;
  /** Compact buttons and numbers inside the field, after its text. */
  actions?: ComponentChildren;
  /** Explains the field, below it. */
  hint?: ComponentChildren;
  /** The id of the error line below the field, which starts hidden. */
  messageId?: string;
}

/** A labelled text field. All other props go to the input itself. */
export function TextField(props: FieldProps) {
  const { label, beside, lines, actions, hint, messageId, ...input } = props;
  const { id } = input;
  // An input and a text area accept the same attributes, but their types differ.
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
  /** The id of the button that shows the typed text. The page switches the field's `type`. */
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
