// Detects a connection that is dead, or whose server has stopped sending news, so that an incoming payment
// would never show.
import { isAnswered } from "../../request-errors.js";
import type { ElectrumClient } from "./client.js";

const HEADERS = "blockchain.headers.subscribe";

/** Asks for the newest block, which costs no more than a ping, and drops the connection if it's useless. */
export function keepAlive(client: ElectrumClient, intervalMs: number): NodeJS.Timeout {
  /** The newest block that the server reported on its own, or in its first answer. */
  let toldHeight = 0;
  /** A newer block that it hadn't reported at the last check. The notification may have been on its way. */
  let untoldHeight = 0;
  client.on("notification", (method, [header]) => {
    if (method === HEADERS) toldHeight = heightOf(header);
  });

  async function check(): Promise<void> {
    const askedAt = performance.now();
    try {
      const height = heightOf(await client.request(HEADERS));
      toldHeight ||= height;
      // Dropping the connection would leave running requests in doubt, and the next check comes soon.
      if (untoldHeight > toldHeight && !client.isAsking) {
        client.drop(new Error("The server no longer reports new blocks"));
      }
      untoldHeight = height > toldHeight ? height : 0;
    } catch (error) {
      // On a slow line, the answer may be waiting behind many others.
      const isSilent = client.heardAt <= askedAt;
      if (isSilent && !isAnswered(error)) client.drop(new Error("Ping failed"));
    }
  }
  return setInterval(() => void check(), intervalMs).unref();
}

function heightOf(header: unknown): number {
  return Number((header as { height?: unknown } | null | undefined)?.height) || 0;
}
