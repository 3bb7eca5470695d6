// The pill of the sidebar that says how a wallet without a program of its own is connected.
import { $, setText } from "../ui/dom.js";

export type ConnectionPhase = "connected" | "connecting" | "reconnecting" | "locked";

export interface ConnectionPill {
  tone: "ok" | "warn" | "bad" | "idle";
  text: string;
  /** For who points at it. */
  title?: string;
}

export const CONNECTION_PHASES: Readonly<Record<ConnectionPhase, ConnectionPill>> = {
  connected: { tone: "ok", text: "Connected" },
  connecting: { tone: "warn", text: "Connecting…" },
  reconnecting: { tone: "bad", text: "Offline — reconnecting…" },
  locked: { tone: "idle", text: "Locked" },
};

export function setConnectionPhase(phase: ConnectionPhase): void {
  paintConnectionPill(CONNECTION_PHASES[phase]);
}

export function paintConnectionPill({ tone, text, title = "" }: ConnectionPill): void {
  $("sidebarStatusDot").className = `statusDot ${tone}`;
  setText($("sidebarStatusText"), text);
  $("sidebarStatusPill").title = title;
}
