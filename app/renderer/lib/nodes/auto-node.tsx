// The switch that lets the wallet choose its node. While it is on, the controls for a manual choice are disabled.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration } from "../page/configuration.js";
import { sayInRow } from "../settings/settings-note.js";
import { SwitchRow } from "../settings/settings.js";
import { $ } from "../ui/dom.js";

interface AutoNodeOptions {
  /** The start of the switch's log lines, such as "Auto node selection". */
  name: string;
  save: (isAuto: boolean) => Promise<WindowConfiguration>;
  /** Updates everything that shows the choice. */
  show: (config: WindowConfiguration) => void;
  /** Called once the choice is up to the wallet. */
  onTurnedOn: () => unknown;
  tell: (line: string) => void;
}

/** Ends the hint of each field for a node or server of the user's choice. */
export const TRUST_HINT =
  "A dishonest one can show payments that were never made, so enter only one that you trust.";

export function AutoNodeRow(row: { title: string; text: string }) {
  return <SwitchRow id="autoNodeToggle" noteId="autoNodeMessage" {...row} />;
}

export function ProxyHint() {
  return (
    <p class="hint">
      The wallet ignores proxy settings. To hide your address, use a VPN for the whole computer.
    </p>
  );
}

/** `manualControls` are the ids of the controls for a manual choice. */
export function showAutoNode(isAuto: boolean, manualControls: readonly string[]): void {
  $<HTMLInputElement>("autoNodeToggle").checked = isAuto;
  for (const id of manualControls) {
    const control = $(id);
    if ("disabled" in control) control.disabled = isAuto;
    else control.inert = isAuto;
  }
}

export function initAutoNode(options: AutoNodeOptions): void {
  $("autoNodeToggle").addEventListener("change", () => void switchAutoNode(options));
}

async function switchAutoNode(options: AutoNodeOptions): Promise<void> {
  const { name, save, show, onTurnedOn, tell } = options;
  const toggle = $<HTMLInputElement>("autoNodeToggle");
  const isAuto = toggle.checked;
  toggle.disabled = true;
  sayInRow("autoNodeMessage", "");
  try {
    show(await save(isAuto));
    if (isAuto) await onTurnedOn();
    else tell(`${name} disabled.`);
  } catch (error) {
    const problem = `${name}: ${(error as Error).message}`;
    tell(problem);
    sayInRow("autoNodeMessage", problem, { problem: true });
    // The change may have been saved before the failure, so the controls show the saved setting.
    const config = await readConfiguration().catch(() => null);
    if (config) show(config);
  } finally {
    toggle.disabled = false;
  }
}
