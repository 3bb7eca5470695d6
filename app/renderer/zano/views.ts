// Which screen of the Zano page shows, and which of its controls are enabled. The text and colour of the
// sync status are set elsewhere.
import type { ProcessStatus } from "../../contract/records/wallet-program.js";
import { createLogger } from "../lib/logger.js";
import { readConfiguration } from "../lib/page/configuration.js";
import { createViews, type ViewTraits } from "../lib/page/views.js";
import { $ } from "../lib/ui/dom.js";
import { freeBusyControls, holdBusyControls } from "./busy-controls.js";
import { state } from "./state.js";

const VIEWS = {
  wallet: { item: "navWallet" },
  send: { item: "btnOpenSend" },
  receive: { item: "btnOpenReceive" },
  swap: { item: "navSwap" },
  settings: { item: "navSettings" },
  welcome: { item: "navWallet", isPreWallet: true },
  addWallet: { isPreWallet: true },
  restoreWallet: { isPreWallet: true },
  seedBackup: { isPreWallet: true },
} satisfies Record<string, ViewTraits>;

export type ZanoView = keyof typeof VIEWS;
export type ConnectionPhase = "connected" | "scanning" | "connecting" | "offline";

/** Receive isn't among them: a wallet knows its address long before it has caught up with the network. */
const NEEDS_SYNC = ["btnOpenSend", "btnWalletSend", "navSwap", "btnRefreshHistory"];

const log = createLogger("ui");

export const { switchView, onViewShown } = createViews<ZanoView>(VIEWS);

onViewShown((view) => {
  if (view === "settings") void showWalletPath();
});

export interface ConnectionStatus {
  phase: ConnectionPhase;
  /** The progress of a scan, in percent. */
  pct?: number | null;
  /** False for a scan that is only suspected: the wallet's actions stay as they are. */
  gate?: boolean;
  /** Why the wallet's actions are disabled, for users who point at one. */
  reason?: string;
}

export function setSettingsActiveTab(tab: string): void {
  if (!tab) return;
  for (const button of document.querySelectorAll<HTMLElement>(".settingsTab")) {
    const isActive = button.dataset.tab === tab;
    button.classList.toggle("active", isActive);
    button.ariaSelected = String(isActive);
  }
  const panels = [...document.querySelectorAll<HTMLElement>(".settingsTabPanel")];
  for (const panel of panels) panel.hidden = panel.dataset.tab !== tab;
  if (panels.every((panel) => panel.hidden)) log.warn("unknown settings tab:", tab);
}

/** Sets only the Start and Stop buttons. */
export function setStatus(status: ProcessStatus): void {
  setDisabled("btnStartWallet", status === "running" || status === "starting");
  setDisabled("btnStopWallet", status === "stopped");
}

export function setConnectionStatus(status: ConnectionStatus): void {
  const { phase, pct, gate = true, reason } = status;
  const bar = $("sidebarSyncBar");
  for (const element of [$("sidebarStatus"), bar]) {
    element.classList.remove(
      "status-connecting",
      "status-connected",
      "status-offline",
      "status-scanning",
    );
    element.classList.add(`status-${phase}`);
  }
  $("sidebarSwitchNode").toggleAttribute("hidden", phase === "offline");

  // A scan keeps its bar while its progress is briefly unknown.
  if (phase !== "scanning") bar.style.removeProperty("--sync-pct");
  else if (Number.isFinite(pct)) bar.style.setProperty("--sync-pct", `${pct}%`);

  setStatus(phase === "offline" ? "stopped" : "running");
  if (phase !== "scanning" || gate) setWalletUiGates(phase === "connected", reason);
}

/** A busy page keeps its marked controls disabled, whatever the wallet's state. */
export function setWalletUiGates(isReady: boolean, reason = ""): void {
  for (const id of NEEDS_SYNC) {
    setDisabled(id, !isReady);
    $(id).title = reason;
  }
  if (state.uiBusy) holdBusyControls();
}

/** Marks the page as busy during an operation that nothing else may disturb. */
export function setUiBusy(isBusy: boolean, reason = ""): void {
  state.uiBusy = isBusy;
  state.uiBusyReason = reason;
  document.body.classList.toggle("busy", isBusy);
  if (isBusy) holdBusyControls();
  else freeBusyControls();
}

async function showWalletPath(): Promise<void> {
  const line = $("currentWalletPathDisplay");
  const config = state.currentWalletFile.trim()
    ? null
    : await readConfiguration().catch(() => null);
  const path = state.currentWalletFile.trim() || config?.lastWalletPath.trim() || "";
  line.textContent = path || "—";
  line.title = path;
}

function setDisabled(id: string, isDisabled: boolean): void {
  const control = $<HTMLButtonElement>(id);
  control.disabled = isDisabled;
}
