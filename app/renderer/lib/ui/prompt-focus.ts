// Keeps the keyboard in a prompt's text field. A click on the page behind the prompt, or on its text, takes the
// focus away, and a password typed after that would be lost.

const PROMPT_FIELD = ":is(dialog, .overlay) :is(input, textarea)";
/** `Dead` and `AltGraph` begin a character that takes two keys, and `Process` one of an input method. */
const TYPING = /^(.|Dead|AltGraph|Process)$/u;

let lastField: HTMLElement | null = null;

export function initPromptFocus(): void {
  // Unlike `focusin`, this also comes when the window itself gets the focus.
  document.addEventListener("focus", remember, { capture: true });
  document.addEventListener("click", () => {
    // Selected text can be copied only while it keeps the focus.
    if (getSelection()?.isCollapsed) returnFocus();
  });
  // The character goes to the field, since it is inserted after this event.
  document.addEventListener("keydown", (event) => {
    const hasCommandKey = event.ctrlKey || event.metaKey;
    if (hasCommandKey ? event.key === "v" : TYPING.test(event.key)) returnFocus();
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
