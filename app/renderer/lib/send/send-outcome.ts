// Tells a payment that was refused from one whose answer got lost and that may have gone out. Only
// the message of an error reaches a page, so the main process marks the second kind in it.

export const SEND_OUTCOME_UNKNOWN_TOKEN = "[SEND_OUTCOME_UNKNOWN]";
export const SEND_OUTCOME_UNKNOWN_TEXT =
  "The wallet did not confirm this payment, so it may have been sent. Check History before you send it again.";

export function markSendOutcomeUnknown(message?: string | null): string {
  const text = (message ?? "").trim();
  if (text.includes(SEND_OUTCOME_UNKNOWN_TOKEN)) return text;
  return `${SEND_OUTCOME_UNKNOWN_TOKEN} ${text}`.trim();
}

export function isSendOutcomeUnknown(error: unknown): boolean {
  const message = (error as Error | undefined)?.message ?? error;
  return typeof message === "string" && message.includes(SEND_OUTCOME_UNKNOWN_TOKEN);
}

export function withoutSendOutcomeToken(message?: string | null): string {
  return (message ?? "")
    .replaceAll(`${SEND_OUTCOME_UNKNOWN_TOKEN} `, "")
    .replaceAll(SEND_OUTCOME_UNKNOWN_TOKEN, "")
    .trim();
}
