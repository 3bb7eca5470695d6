// The wallet's connection status, on the pill in the sidebar.
import type { EthereumState } from "../../../contract/records/ethereum.js";
import {
  CONNECTION_PHASES,
  type ConnectionPill,
  paintConnectionPill,
} from "../../lib/page/connection-pill.js";
import { describeOutdatedNode } from "./outdated-node.js";

const WAITING = { tone: "warn", text: "Waiting for a block…" } as const;

/** If the record says nothing about the connection, the pill stays as it is. */
export function renderConnectionIndicator(record: EthereumState): void {
  const pill = describeConnection(record);
  if (pill) paintConnectionPill(pill);
}

function describeConnection(record: EthereumState): ConnectionPill | null {
  const { status, lastError, isWaitingForBlock, balance, blockNumber, outdatedSince } = record;
  switch (status) {
    case "opening":
    case "connecting":
    case "running": {
      // Also applies before the first answer, which never comes if no endpoint can be reached.
      if (lastError && isWaitingForBlock) return { ...WAITING, title: lastError };
      if (lastError) {
        const title = balance
          ? `Last refresh failed: ${lastError} — retrying automatically`
          : lastError;
        return { ...CONNECTION_PHASES.reconnecting, title };
      }
      if (status !== "running") return CONNECTION_PHASES.connecting;
      if (outdatedSince !== null) return describeOutdatedNode(outdatedSince);
      const title =
        blockNumber === null ? undefined : `Block ${blockNumber.toLocaleString("en-US")}`;
      return { ...CONNECTION_PHASES.connected, title };
    }
    case "stopped":
      return lastError ? { ...CONNECTION_PHASES.reconnecting, title: lastError } : null;
  }
}
