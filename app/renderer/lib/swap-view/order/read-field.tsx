import { copyText } from "../../ui/copy-text.js";

interface ReadFieldProps {
  /** The id of the element with the text. */
  id: string;
  label: string;
  text: string;
  /** The id of the button that copies the text. */
  copyId?: string;
}

/** A text in which every character counts, so it is never truncated. */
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
