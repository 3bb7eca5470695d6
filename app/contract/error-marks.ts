// What went wrong, in a form that both ends know. A failure crosses to the page with its `code` and its numeric
// `status` beside its sentence. The marks here are older than that, and stand in the message itself.

/** The code of a wallet that doesn't open with the password given. */
export const WRONG_PASSWORD_CODE = "bad-password";

/** The node is still on the chain that the network has left. */
export const NODE_OUTDATED_TOKEN = "[ZANO_NODE_OUTDATED]";
export const WRONG_PASSWORD_TOKEN = "[ZANO_WRONG_PASSWORD]";

/** What spends or reveals takes a password that was confirmed a moment ago. */
export const AUTHORIZATION_REQUIRED_ERROR =
  "authorization_required: this operation needs a fresh password confirmation";

/** The wallet was not asked to pay: without its node it couldn't tell whether the payment went out. */
export const NODE_AWAY_ERROR =
  "no_connection_to_daemon: the Zano node is away, so nothing was sent";

/** The wallet program was held up until the payment's access token had run out, and refused it then. */
export const WALLET_BUSY_ERROR =
  "wallet_busy: the wallet was busy for too long, so nothing was sent";

/** A payment's answer got lost: it may have gone out, and nobody may call it failed. */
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
