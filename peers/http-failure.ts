// Servers that let their clients down.
import type { ServerResponse } from "node:http";

/** How a server lets a request down, once it has read it. */
export type HttpFailure =
  /** Says nothing. */
  | "hangs"
  /** Cuts the line. */
  | "resets"
  /** Begins an answer and says no more. */
  | "stalls"
  /** An error page, as of a gateway: 429, 502. */
  | { status: number }
  /** Another text inside HTTP 200, as the login page of a hotel's network. */
  | { body: string };

export function fail(response: ServerResponse, failure: HttpFailure): void {
  if (failure === "hangs") return;
  if (failure === "resets") response.socket?.resetAndDestroy();
  else if (failure === "stalls") response.writeHead(200).write("{");
  else if ("body" in failure) response.end(failure.body);
  else response.writeHead(failure.status).end("<html></html>");
}
