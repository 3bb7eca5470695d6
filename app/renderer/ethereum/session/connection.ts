// The wallet's connection in a few words, on the pill of the sidebar.
import type { EthereumState } from "../../../contract/records/ethereum.js";
import {
  CONNECTION_PHASES,
  type ConnectionPill,
  paintConnectionPill,
} from "../../lib/page/connection-pill.js";

/** A record that says nothing of the connection leaves the pill as it is. */
export function renderConnectionIndicator(record: EthereumState): void {
  const pill = describeConnection(record);
  if (pill) paintConnectionPill(pill);
}

function describeConnection(record: EthereumState): ConnectionPill | null {
  const { status, lastError, balance, blockNumber } = record;
  switch (status) {
    case "opening":
    case "connecting":
    case "running": {
      // Also before the first answer: without any endpoint it never comes.
      if (lastError) {
        const title = balance
          ? `Last refresh failed: ${lastError} — retrying automatically`
          : lastError;
        return { ...CONNECTION_PHASES.reconnecting, title };
      }
      if (status !== "running") return CONNECTION_PHASES.connecting;
      const title =
        blockNumber === null ? undefined : `Block ${blockNumber.toLocaleString("en-US")}`;
      return { ...CONNECTION_PHASES.connected, title };
    }
    case "stopped":
      return lastError ? { ...CONNECTION_PHASES.reconnecting, title: lastError } : null;
  }
}
