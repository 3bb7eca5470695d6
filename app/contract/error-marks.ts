// Errors in a form that the main process and the pages both know. An error reaches a page with its message, its `code`
// and its numeric `status`. The marks here are older than that, and are part of the message itself.

/** The code of the error when the password doesn't open the wallet. */
export const WRONG_PASSWORD_CODE = "bad-password";

/** The code of the error when no password can open the file: it is damaged, incomplete or of another kind. */
export const DAMAGED_FILE_CODE = "bad-format";

/** The code of the error when the wallet's files are gone. */
export const WALLET_MISSING_CODE = "wallet-missing";

/** The code of the error when a wallet isn't opened on a node that lacks much of what the wallet has read. */
export const NODE_BEHIND_CODE = "node-behind";

/** The node is still on the chain that the network has left. */
export const NODE_OUTDATED_TOKEN = "[ZANO_NODE_OUTDATED]";
export const WRONG_PASSWORD_TOKEN = "[ZANO_WRONG_PASSWORD]";

/** Spending money or revealing secrets requires a password that was confirmed a moment ago. */
export const AUTHORIZATION_REQUIRED_ERROR =
  "authorization_required: this operation needs a fresh password confirmation";

/** The wallet was not asked to pay: without its node it couldn't tell whether the payment went out. */
export const NODE_AWAY_ERROR =
  "no_connection_to_daemon: the Zano node can't be reached, so nothing was sent";

/** Zano's nodes refuse all payments in the hour before a hard fork. The wallet program's error has the same name. */
export const PAYMENT_FREEZE_ERROR =
  "tx_freeze_period: Zano is about to be upgraded, so nothing was sent";

/** The wallet program was busy until the payment's access token had expired, and then refused it. */
export const WALLET_BUSY_ERROR =
  "wallet_busy: the wallet was busy for too long, so nothing was sent";

/** The message when a payment would combine more coins than fit into one transaction. */
export const TOO_MANY_COINS_TEXT =
  "Nothing was sent. This amount is spread over too many small coins to go out in one payment. Send it in several smaller payments.";

/** The message when a wallet without its spend key is asked to pay. */
export const VIEW_ONLY_TEXT =
  "This is a view-only wallet: it shows payments, but can't make any. To pay, restore the wallet from its seed phrase.";

/**
 * The code of the error when a payment has failed although a server had been given it. Its message says what is known,
 * and nothing may be added to that.
 */
export const HANDED_OUT_CODE = "handed-out";

/** The reply to a payment was lost: it may have gone out, and must not be reported as failed. */
export const SEND_OUTCOME_UNKNOWN_TOKEN = "[SEND_OUTCOME_UNKNOWN]";

export function markSendOutcomeUnknown(message?: string | null): string {
  const text = (message ?? "").trim();
  if (text.includes(SEND_OUTCOME_UNKNOWN_TOKEN)) return text;
  return `${SEND_OUTCOME_UNKNOWN_TOKEN} ${text}`.trim();
}

export function isSendOutcomeUnknown(error: unknown): boolean {
  const message = (error as Error | undefined)?.message ?? error;
  return typeof message === "string" && message.includes(SEND_OUTCOME_UNKNOWN_TOKEN);
}
