// Explains why a wallet didn't open. The wallet program returns the same error for every reason, and only its
// output names the reason.
import { setTimeout as sleep } from "node:timers/promises";
import { WRONG_PASSWORD_CODE } from "../../../contract/error-marks.js";
import { isAnswered } from "../../request-errors.js";
import { getMoneroState } from "../state.js";

/** The answer may arrive before the output that was printed earlier. */
const OUTPUT_DELAY_MS = 50;
const ONE_ANSWER = /^failed to open wallet$/i;
const REASON = /^.*THROW EXCEPTION: .*$/gm;

const WORDINGS: [RegExp, text: string, code?: string][] = [
  [/invalid_password/, "Wrong password.", WRONG_PASSWORD_CODE],
  [
    /is_keys_file_locked/,
    "This wallet is open in another program. Close it there, then try again.",
  ],
  [/file_not_found/, "The files of this wallet are missing from the wallets folder."],
];
const UNKNOWN_REASON_TEXT =
  "The wallet did not open. The password may be wrong, another program may have the wallet open, or its files are damaged.";

/** Throws an error worded for the user. */
export async function explainOpenFailure(error: Error): Promise<never> {
  if (!isAnswered(error) || !ONE_ANSWER.test(error.message)) throw error;
  await sleep(OUTPUT_DELAY_MS);
  const reason = getMoneroState().stdoutTail?.match(REASON)?.at(-1) ?? "";
  const wording = WORDINGS.find(([words]) => words.test(reason));
  const [, text = UNKNOWN_REASON_TEXT, code] = wording ?? [];
  throw Object.assign(new Error(text, { cause: error }), { code });
}
