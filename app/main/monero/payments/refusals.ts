// Explains to the user why a payment wasn't made. The wallet program only refuses what hasn't been sent yet.
import { TOO_MANY_COINS_TEXT } from "../../../contract/error-marks.js";
import { describeMissedUpgrade } from "../../../contract/newest-version.js";
import { describeForPage, isAnswered } from "../../request-errors.js";
import { getMoneroState } from "../state.js";

const FEE_MISSING_TEXT =
  "Nothing was sent. Your unlocked XMR doesn't cover this amount and its network fee. Send a little less, or click Max.";
const NO_ANSWER_TEXT =
  "Nothing was sent. The Monero wallet program didn't answer. Try again when the wallet is connected.";
const NODE_AWAY_TEXT =
  "Nothing was sent. The wallet can't reach its Monero node. Check your internet connection, or choose another node in Settings.";

const TOO_LARGE = /too large|transfer_split/i;
const MONEY_MISSING = /not enough (unlocked )?money|tx not possible/i;

/** Keyed by what the wallet program answers. */
const WORDINGS: [RegExp, text: string][] = [
  [TOO_LARGE, TOO_MANY_COINS_TEXT],
  [MONEY_MISSING, FEE_MISSING_TEXT],
  [/no connection to daemon|failed to get/i, NODE_AWAY_TEXT],
  [
    /daemon is busy/i,
    "Nothing was sent. The Monero node is busy. Try again in a minute, or choose another node in Settings.",
  ],
  [/wrong_address/i, "Invalid Monero address."],
  [
    /timed out/i,
    "Nothing was sent. The wallet is busy reading the chain. Send the payment again when it has caught up.",
  ],
];

/** Whether the payment would combine more coins than fit into one transaction. */
export const isTooLarge = (error: unknown) =>
  isAnswered(error) && TOO_LARGE.test((error as Error).message);

/** Whether the coins that the payment may use don't cover its amount and fee. */
export const isMoneyMissing = (error: unknown) =>
  isAnswered(error) && MONEY_MISSING.test((error as Error).message);

/** `error` is what kept the wallet program from building a payment. */
export function describeRefusal(error: unknown): string {
  const { message } = error as Error;
  // A node that doesn't answer, or whose blocks it can't read, keeps the wallet program busy.
  const { nodeUnreachable, missesUpgrade } = getMoneroState();
  if (nodeUnreachable && !isAnswered(error)) return NODE_AWAY_TEXT;
  if (missesUpgrade && !isAnswered(error)) {
    return `Nothing was sent. ${describeMissedUpgrade("monero")}`;
  }
  const wording = WORDINGS.find(([words]) => words.test(message))?.[1];
  return wording ?? (isAnswered(error) ? describeForPage(error) : NO_ANSWER_TEXT);
}
