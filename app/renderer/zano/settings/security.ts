// What guards the open wallet. Each choice is saved at once, and its row shows what is in force.
import type {
  ConfigurationChange,
  WindowConfiguration,
} from "../../../bridge/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { askPassword, PASSWORD_PROMPT_BUSY_TEXT } from "../../lib/session/password-confirm.js";
import { sayInRow } from "../../lib/settings/settings-note.js";
import { $, flashButtonText } from "../../lib/ui/dom.js";
import { showDropdown } from "../../lib/ui/dropdown.js";
import { refreshLockButtonState } from "../session/lock.js";
import { getSessionPassword, state } from "../state.js";

const AUTO_LOCK_OPTIONS = [
  { value: "0", label: "Off" },
  ...[5, 10, 15, 30, 60].map((minutes) => ({
    value: String(minutes),
    label: `${minutes} minutes`,
  })),
];
const LOCKED = "Unlock the wallet first. Turning this off asks for its password.";

type Setting = "hardLock" | "spendConfirm" | "autoLock" | "rememberAddresses";

const getSwitch = (setting: Setting) => $<HTMLInputElement>(`${setting}Toggle`);

export function showSecurity(config: WindowConfiguration): void {
  getSwitch("hardLock").checked = config.hardLock;
  getSwitch("spendConfirm").checked = config.spendConfirm;
  getSwitch("rememberAddresses").checked = config.rememberWalletAddresses;
  const minutes = String(Number(config.autoLockMinutes) || 0);
  const isOffered = AUTO_LOCK_OPTIONS.some(({ value }) => value === minutes);
  showDropdown($("autoLockSelect"), AUTO_LOCK_OPTIONS, isOffered ? minutes : "0");
}

export function initSecurity(): void {
  const onSwitch = (setting: Setting, change: (isOn: boolean) => Promise<void>) => {
    const toggle = getSwitch(setting);
    toggle.addEventListener("change", () => void change(toggle.checked));
  };
  onSwitch("hardLock", async (hardLock) => {
    await save("hardLock", { hardLock });
    await refreshLockButtonState();
  });
  onSwitch("spendConfirm", changeSpendConfirm);
  onSwitch("rememberAddresses", (rememberWalletAddresses) =>
    save("rememberAddresses", { rememberWalletAddresses }),
  );

  const autoLock = $("autoLockSelect");
  autoLock.addEventListener("change", () => {
    void save("autoLock", { autoLockMinutes: Number(autoLock.dataset.value) });
  });
  const clearButton = $("btnClearKnownAddresses");
  clearButton.addEventListener("click", () => void clearKnownAddresses(clearButton));
}

async function save(setting: Setting, change: ConfigurationChange): Promise<void> {
  sayInRow(`${setting}Note`, "");
  try {
    await saveConfiguration(change);
  } catch (error) {
    await refuse(setting, `Not saved: ${(error as Error).message}`);
  }
}

/** Shows why a choice did not take effect, and what is in force instead. */
async function refuse(setting: Setting, problem: string): Promise<void> {
  sayInRow(`${setting}Note`, problem, { problem: true });
  showSecurity(await readConfiguration());
}

async function changeSpendConfirm(spendConfirm: boolean): Promise<void> {
  if (spendConfirm) return save("spendConfirm", { spendConfirm });
  if (!getSessionPassword()) return refuse("spendConfirm", LOCKED);
  const answer = await askPassword({
    getPassword: getSessionPassword,
    getWalletFile: () => state.currentWalletFile,
    force: true,
    title: "Turn off password confirmation",
    hint: "Enter your wallet password to let payments go out without it.",
  });
  if (answer === "yes") return save("spendConfirm", { spendConfirm });
  return refuse("spendConfirm", answer === "busy" ? PASSWORD_PROMPT_BUSY_TEXT : "");
}

async function clearKnownAddresses(button: HTMLElement): Promise<void> {
  try {
    await saveConfiguration({ knownWalletAddresses: [] });
    flashButtonText(button, "Cleared", { variant: "success" });
  } catch {
    flashButtonText(button, "Failed");
  }
}
