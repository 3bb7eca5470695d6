// Says why the wallet program has failed. What it prints may repeat the words of its node, so that goes to the log file
// and not to a page.
import { note } from "../crash-reporter/index.js";

const WRONG_PASSWORD = /invalid[_ ]password/i;
/** The end of the output has the reason. */
const LOGGED_CHARS = 8_000;

/** Returns a sentence that follows the name of the failure. The output must have no secrets any more. */
export function explainOutput(failure: string, output: string): string {
  // Pages recognise a wrong password by these words.
  if (WRONG_PASSWORD.test(output)) return "The program says: invalid password.";
  note("simplewallet", { failure, output: output.slice(-LOGGED_CHARS) });
  return "Try again. If it fails again, the file crash-log.jsonl in the application's data folder says why.";
}
