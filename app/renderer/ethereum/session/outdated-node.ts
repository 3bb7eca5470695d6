// What the user reads while the wallet's only endpoint is out of date. It is always one that the user chose.
import { dateText } from "../../lib/amounts/time-text.js";
import type { ConnectionPill } from "../../lib/page/connection-pill.js";
import { state } from "../state.js";

/** When the node's newest block was made, or null while it is up to date. */
export function nodeOutdatedSince(): number | null {
  return state.lastEthState?.outdatedSince ?? null;
}

export function describeOutdatedNode(since: number): ConnectionPill {
  return {
    tone: "warn",
    text: "Node is out of date",
    title: `Your Ethereum node's newest block is from ${dateText(since)}, so newer payments don't show, and yours may not go out. Update the node, or wait until it has caught up. If it isn't ${dateText(Date.now())} now, correct this computer's clock instead.`,
  };
}

/** Warns before a payment. "" while the node is up to date. */
export function warnOfOutdatedNode(): string {
  const since = nodeOutdatedSince();
  return since === null
    ? ""
    : `Your Ethereum node is out of date: its newest block is from ${dateText(since)}. This payment may not go out until the node is updated or has caught up.`;
}

/** The same before a swap's deposit, which has to arrive in time. */
export function warnOfLateDeposit(): string {
  const warning = warnOfOutdatedNode();
  return (
    warning && `${warning} The swap may have expired by then. Cancel, and start it afterwards.`
  );
}
