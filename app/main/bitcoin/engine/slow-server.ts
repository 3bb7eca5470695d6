// Leaves a server that is too slow for the first look at a wallet. Servers slow down clients that have asked for
// much, and another one may finish in seconds. Once there is a balance to show, starting over takes longer than staying.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import type { ElectrumManager } from "../electrum/manager.js";
import { type BitcoinSession, hasReached, isOpen } from "./session.js";

/** Returns a function that watches the server of a new connection. */
export function createSlowServerWatch(session: BitcoinSession, manager: ElectrumManager) {
  let patienceMs = session.timing.firstLookMs;
  return async function watch(server: ServerAddress): Promise<void> {
    // `currentServer` is a new object for each connection.
    const isWaiting = () =>
      isOpen(session) && manager.currentServer === server && !hasReached(session, "from-file");
    while (isWaiting()) {
      await new Promise((resolve) => setTimeout(resolve, patienceMs).unref());
      // Leaving would put a payment that is being sent in doubt.
      if (!isWaiting() || session.inFlight.size > 0) continue;
      // Some questions have to be asked again at each server, so a large wallet needs ever longer visits.
      patienceMs *= 2;
      await manager.leaveServer();
    }
  };
}
