// Nodes and price sources can't be trusted: a few compressed megabytes from one may unpack to gigabytes, and an
// answer that trickles in may never end. The main process and the pages both call them.

/** Many times what any of them needs to send. */
const MAX_ANSWER_BYTES = 1_000_000;

export interface AnswerLimits {
  /** The limit for the whole answer, to its last byte. */
  timeoutMs: number;
  /** The limit for the unpacked body. */
  maxBytes?: number;
  /** Ends the call early. */
  signal?: AbortSignal;
  fetchImpl?: typeof fetch;
}

/** Like `fetch`, but returns only when the whole answer has arrived, and throws otherwise. */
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

/** The reason why no answer came, without the address of the request, which may identify a user. */
export function describeFetchFailure(error: unknown): string {
  const { cause, message } = error as Error;
  return (cause as { code?: string } | undefined)?.code ?? message;
}
