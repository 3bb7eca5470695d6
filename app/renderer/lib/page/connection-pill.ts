// The sidebar's pill with the connection state of a wallet that has no wallet program.
import { $, setText } from "../ui/dom.js";

export type ConnectionPhase = "connected" | "connecting" | "reconnecting" | "locked";

export interface ConnectionPill {
  tone: "ok" | "warn" | "bad" | "idle";
  text: string;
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
