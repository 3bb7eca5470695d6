/*
 * Turns the outcome of asynchronous work into a plain object, with either the data or the error's
 * message, status, code and payload.
 */
import type { SwapAnswer } from "../../contract/records/swap-requests.js";
import type { SwapFailure } from "../../contract/records/swap.js";

/** Never rejects: a page gets the error with all its details. */
export async function answerOf<Data>(work: () => Promise<Data>): Promise<SwapAnswer<Data>> {
  try {
    // Without this `await`, a rejection would bypass the `catch`.
    return { ok: true, data: await work() };
  } catch (error) {
    return describeFailure(error);
  }
}

function describeFailure(error: unknown): SwapFailure {
  // `Object` allows for a thrown null or string.
  const details = Object(error) as Partial<Record<"status" | "code" | "payload", unknown>>;
  return {
    ok: false,
    error: error instanceof Error ? error.message : String(error),
    status: typeof details.status === "number" ? details.status : null,
    code: typeof details.code === "string" ? details.code : null,
    payload: details.payload ?? null,
  };
}
