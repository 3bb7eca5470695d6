import { pathToFileURL } from "node:url";
import path from "node:path";
import type { Answer, Argument, RequestChannel } from "../../app/contract/channels.js";
import { type Chain, NETWORKS } from "../../app/contract/networks.js";
import { desktop } from "../../app/shell/index.js";

/** Sends a request as the network's own page would. */
export function request<C extends RequestChannel>(
  channel: C,
  argument?: Argument<C>,
  chain: Chain = "zano",
): Promise<Answer<C>> {
  const page = pathToFileURL(path.resolve("app/renderer", NETWORKS[chain].page)).href;
  return desktop.requests.answer(channel, { frameUrl: page }, argument);
}
