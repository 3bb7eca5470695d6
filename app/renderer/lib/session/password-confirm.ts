// Asks for the open wallet's password again before anything that moves funds or weakens a protection. The main
// process checks it too, and then authorizes the operation for a short time.
import { readConfiguration } from "../page/configuration.js";
import { $, showLine } from "../ui/dom.js";

export interface PasswordPromptOptions {
  /** The password of the page's session, or null while the page is locked. */
  getPassword: () => string | null;
  /** The wallet that is open on the page. */
  getWalletFile?: () => string;
  /** Asks even when payments need no confirmation. */
  force?: boolean;
  /** Replace the dialog's own texts for this prompt. */
  title?: string;
  hint?: string;
}

/** "busy": another prompt waits for its answer, so this one was not shown. */
export type PasswordAnswer = "yes" | "no" | "busy";

export const PASSWORD_PROMPT_BUSY_TEXT =
  "Not confirmed: another password prompt was already waiting for an answer. Answer that one, then try again.";
const WRONG_PASSWORD = "Incorrect password. Please try again.";
const NOT_AUTHORIZED =
  "Could not authorize with the wallet backend. Lock and unlock the wallet, then try again.";
const STILL_STARTING =
  "The wallet is still starting and can't check your password yet. Try again when it has finished loading.";

/** True until the answer is returned, which is a moment after the dialog has closed. */
let isWaiting = false;

/** Never throws. A locked page gets "no" without a dialog. */
export async function askPassword(options: PasswordPromptOptions): Promise<PasswordAnswer> {
  const { getPassword, force = false } = options;
  const expected = getPassword();
  if (!expected) return "no";
  if (!force) {
    const config = await readConfiguration().catch(() => null);
    if (getPassword() !== expected) return "no";
    if (config?.spendConfirm === false) return "yes";
  }
  const dialog = $<HTMLDialogElement>("pwdConfirmDialog");
  const field = $<HTMLInputElement>("pwdConfirmInput");
  if (isWaiting) return "busy";

  isWaiting = true;
  try {
    return await prompt(dialog, field, options);
  } finally {
    isWaiting = false;
  }
}

/** Returns whether the user confirmed. To explain why nothing happened, use `askPassword`. */
export async function confirmWithPassword(options: PasswordPromptOptions): Promise<boolean> {
  return (await askPassword(options)) === "yes";
}

/**
 * Authorizes the operation, or returns the message for the user. Only the main process knows every valid
 * password, since the one of the wallet's group counts too.
 */
export async function authorize(password: string, walletFile: string): Promise<string> {
  try {
    const answer = await zano.sessionVerify({ password, walletFile });
    if (answer.ok) return "";
    if ("starting" in answer) return STILL_STARTING;
    const isWrong = "reason" in answer && ["wrong_password", "empty"].includes(answer.reason);
    return isWrong ? WRONG_PASSWORD : NOT_AUTHORIZED;
  } catch {
    return NOT_AUTHORIZED;
  }
}

/** Resolves once the dialog has closed, however that happened. */
function prompt(
  dialog: HTMLDialogElement,
  field: HTMLInputElement,
  { getWalletFile, title, hint }: PasswordPromptOptions,
): Promise<PasswordAnswer> {
  const button = $<HTMLButtonElement>("btnPwdConfirmOk");
  const ended = new AbortController();
  const { signal } = ended;
  let answer: PasswordAnswer = "no";
  let isChecking = false;

  function setChecking(value: boolean): void {
    isChecking = value;
    button.disabled = value;
  }

  function showProblem(text: string): void {
    field.value = "";
    showLine("pwdConfirmError", text);
    field.focus();
  }

  async function confirm(): Promise<void> {
    if (isChecking) return;
    setChecking(true);
    showLine("pwdConfirmError", "");
    const problem = await authorize(field.value, getWalletFile?.() ?? "");
    // Another prompt may be using the dialog by now.
    if (signal.aborted || !dialog.open) {
      if (!problem) zano.sessionClearAuthorization().catch(() => {});
      return;
    }
    setChecking(false);
    if (problem) return showProblem(problem);
    answer = "yes";
    dialog.close();
  }

  return new Promise((resolve) => {
    function end(): void {
      ended.abort();
      setChecking(false);
      field.value = "";
      resolve(answer);
    }
    setWording($("pwdConfirmDialogTitle"), title);
    setWording($("pwdConfirmHint"), hint);
    button.addEventListener("click", () => void confirm(), { signal });
    field.addEventListener(
      "keydown",
      (event) => {
        if (event.key !== "Enter") return;
        // Enter would press the form's first button, which is Cancel.
        event.preventDefault();
        void confirm();
      },
      { signal },
    );
    dialog.addEventListener("close", end, { signal });
    try {
      dialog.showModal();
      showProblem("");
    } catch {
      end();
    }
  });
}

function setWording(element: HTMLElement | null, text?: string): void {
  if (!element) return;
  element.dataset.ownText ??= element.textContent;
  element.textContent = text || element.dataset.ownText;
}
