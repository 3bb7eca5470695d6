// How servers fail their clients.
import type { ServerResponse } from "node:http";

/** What a server does with a request that it has read, in place of a proper reply. */
export type HttpFailure =
  /** Never replies. */
  | "hangs"
  /** Resets the connection. */
  | "resets"
  /** Begins a reply and never finishes it. */
  | "stalls"
  /** An error page, such as a gateway's with status 429 or 502. */
  | { status: number }
  /** Another text inside HTTP 200, such as the login page of a hotel's network. */
  | { body: string };

export function fail(response: ServerResponse, failure: HttpFailure): void {
  if (failure === "hangs") return;
  if (failure === "resets") response.socket?.resetAndDestroy();
  else if (failure === "stalls") response.writeHead(200).write("{");
  else if ("body" in failure) response.end(failure.body);
  else response.writeHead(failure.status).end("<html></html>");
}
