// Nodes and price sources are strangers: a few packed megabytes from one unpack to gigabytes, and an
// answer that comes in drips never ends. The main process and the pages both ask them.

/** Many times what any of them has to say. */
const MAX_ANSWER_BYTES = 1_000_000;

export interface AnswerLimits {
  /** For the whole answer, to its last byte. */
  timeoutMs: number;
  /** Of the unpacked body. */
  maxBytes?: number;
  /** Ends the call before its time. */
  signal?: AbortSignal;
  fetchImpl?: typeof fetch;
}

/** Like `fetch`, but the answer is there as a whole, or the call fails. */
export async function fetchWhole(
  address: string,
  { timeoutMs, maxBytes = MAX_ANSWER_BYTES, signal: end, fetchImpl = fetch }: AnswerLimits,
  request: Omit<RequestInit, "signal"> = {},
): Promise<Response> {
  const time = AbortSignal.timeout(timeoutMs);
  const signal = end ? AbortSignal.any([time, end]) : time;
  const response = await fetchImpl(address, { ...request, signal });
  let received = 0;
  const limit = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(chunk, controller) {
      received += chunk.length;
      if (received > maxBytes) throw new Error("The answer is too large.");
      controller.enqueue(chunk);
    },
  });
  const body = response.body && new Response(response.body.pipeThrough(limit));
  return new Response(body && (await body.arrayBuffer()), response);
}

/** Why no answer came, without the address that was asked: it may name a user. */
export function describeFetchFailure(error: unknown): string {
  const { cause, message } = error as Error;
  return (cause as { code?: string } | undefined)?.code ?? message;
}
