import { pathToFileURL } from "node:url";
import path from "node:path";
import type { Answer, Argument, RequestChannel } from "../../app/contract/channels.js";
import { desktop } from "../../app/shell/index.js";

const page = pathToFileURL(path.resolve("app/renderer/zano/index.html")).href;

/** Sends a request as the application's own page would. */
export function request<C extends RequestChannel>(
  channel: C,
  argument?: Argument<C>,
): Promise<Answer<C>> {
  return desktop.requests.answer(channel, { frameUrl: page }, argument);
}
