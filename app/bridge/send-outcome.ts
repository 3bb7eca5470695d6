// Only an error's message reaches a page, so the main process marks in it that a payment's answer got
// lost: the payment may have gone out, and nobody may call it failed.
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
