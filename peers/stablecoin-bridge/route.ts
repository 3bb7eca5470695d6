/** Most routes return their result in `payload`, some in fields beside it. */
export interface BridgeReply {
  /** The HTTP status, 200 by default. */
  status?: number;
  /** Why the bridge refuses. */
  message?: string;
  payload?: unknown;
  [field: string]: unknown;
}

/** A request for "/swap-route/12?after=3" has the id "12" and its query. */
export type BridgeRoute = (
  given: Record<string, unknown>,
  asked: { id: string; query: URLSearchParams },
) => BridgeReply;
