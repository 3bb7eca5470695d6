// Finds out that a connection is dead, or that its server has stopped telling what happens: then a payment
// that comes in would never show.
import { isAnswered } from "../../request-errors.js";
import type { ElectrumClient } from "./client.js";

const HEADERS = "blockchain.headers.subscribe";

/** Asks for the newest block, which costs no more than a ping. Drops the connection when it is of no use. */
export function keepAlive(client: ElectrumClient, intervalMs: number): NodeJS.Timeout {
  /** The newest block that the server told of by itself, or at the first question. */
  let toldHeight = 0;
  /** One that it hadn't told of at the last question. The news may have been on its way. */
  let untoldHeight = 0;
  client.on("notification", (method, [header]) => {
    if (method === HEADERS) toldHeight = heightOf(header);
  });

  async function check(): Promise<void> {
    const askedAt = performance.now();
    try {
      const height = heightOf(await client.request(HEADERS));
      toldHeight ||= height;
      // What is under way would be left in doubt, and the next check comes soon.
      if (untoldHeight > toldHeight && !client.isAsking) {
        client.drop(new Error("The server no longer tells of new blocks"));
      }
      untoldHeight = height > toldHeight ? height : 0;
    } catch (error) {
      // Over a slow line the answer may wait behind many others.
      const isSilent = client.heardAt <= askedAt;
      if (isSilent && !isAnswered(error)) client.drop(new Error("Ping failed"));
    }
  }
  return setInterval(() => void check(), intervalMs).unref();
}

function heightOf(header: unknown): number {
  return Number((header as { height?: unknown } | null | undefined)?.height) || 0;
}
