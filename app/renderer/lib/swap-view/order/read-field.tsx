import { copyText } from "../../ui/copy-text.js";

interface ReadFieldProps {
  /** Of the element with the text. */
  id: string;
  label: string;
  text: string;
  /** Of the button that copies the text. */
  copyId?: string;
}

/** A text of which every character counts: never cut, whatever its length. */
export function ReadField({ id, label, text, copyId }: ReadFieldProps) {
  return (
    <div class="field">
      <span class="label">{label}</span>
      <div class="input">
        <span id={id} class="wholeAddress mono">
          {text || "—"}
        </span>
        {copyId && (
          <button
            id={copyId}
            class="button compact"
            type="button"
            onClick={({ currentTarget }) => void copyText(text, currentTarget)}
          >
            Copy
          </button>
        )}
      </div>
    </div>
  );
}
