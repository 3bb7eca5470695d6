import { askPassword, PASSWORD_PROMPT_BUSY_TEXT } from "../../lib/session/password-confirm.js";
import { currentWallet, getSessionPassword } from "../state.js";

interface PasswordQuestion {
  title: string;
  hint: string;
  /** Shown instead of the question while the wallet is locked. */
  locked: string;
  sayProblem: (text: string) => void;
}

/** Asks for the open wallet's password, even when payments need none, or says why it can't. */
export async function confirmOrExplain(question: PasswordQuestion): Promise<boolean> {
  const { locked, sayProblem, ...wording } = question;
  if (!getSessionPassword()) {
    sayProblem(locked);
    return false;
  }
  const answer = await askPassword({ ...currentWallet, force: true, ...wording });
  if (answer === "busy") sayProblem(PASSWORD_PROMPT_BUSY_TEXT);
  return answer === "yes";
}
