// Keeps the keyboard in a prompt's text field. A click on the page behind the prompt, or on its text, takes the
// focus away, and a password typed after that would be lost.

const PROMPT_FIELD = ":is(dialog, .overlay) :is(input, textarea)";

let lastField: HTMLElement | null = null;

export function initPromptFocus(): void {
  // Unlike `focusin`, this also comes when the window itself gets the focus.
  document.addEventListener("focus", remember, { capture: true });
  document.addEventListener("click", () => {
    // Selected text can be copied only while it keeps the focus.
    if (getSelection()?.isCollapsed) returnFocus();
  });
  // Typed and pasted text is inserted after this event, and so reaches the field.
  document.addEventListener("keydown", ({ key, ctrlKey, metaKey }) => {
    const isText = ctrlKey || metaKey ? key.toLowerCase() === "v" : key.length === 1;
    if (isText) returnFocus();
  });
}

function remember({ target }: FocusEvent): void {
  if (target instanceof HTMLElement && target.matches(PROMPT_FIELD)) lastField = target;
}

/** Does nothing if the field's prompt is closed or behind another one: such a field can't get the focus. */
function returnFocus(): void {
  const { activeElement } = document;
  const isNowhere = activeElement === document.body || activeElement instanceof HTMLDialogElement;
  if (isNowhere) lastField?.focus({ preventScroll: true });
}
