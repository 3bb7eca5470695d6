// What protects a wallet on any network: the rows that are the same in every page's Settings.
import type { ComponentChildren } from "preact";
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { saveConfiguration } from "../page/configuration.js";
import type { Session } from "../session/session.js";
import { $, flashButtonText } from "../ui/dom.js";
import { showDropdown } from "../ui/dropdown.js";
import {
  CrossChainUnlockRow,
  initCrossChainUnlock,
  showCrossChainUnlock,
} from "./cross-chain-row.js";
import { saveChoice } from "./saved-choice.js";
import { SelectRow, SwitchRow } from "./settings.js";

const AUTO_LOCK_OPTIONS = [
  { value: "0", label: "Off" },
  ...[5, 10, 15, 30, 60].map((minutes) => ({
    value: String(minutes),
    label: `${minutes} minutes`,
  })),
];

const autoLockRow = { noteId: "autoLockNote", show: showAutoLock };
const rememberAddressesRow = { noteId: "rememberAddressesNote", show: showRememberAddresses };

/** Rows that only one page has are its children. */
export function SecurityRows({ children }: { children?: ComponentChildren }) {
  return (
    <>
      <AutoLockRow />
      <CrossChainUnlockRow />
      {children}
      <RememberAddressesRow />
    </>
  );
}

function AutoLockRow() {
  return (
    <SelectRow
      id="autoLockSelect"
      title="Auto lock"
      text="Automatically lock the wallet after a period of inactivity. Uses the same lock behavior as the sidebar Lock button."
      noteId={autoLockRow.noteId}
    />
  );
}

function RememberAddressesRow() {
  return (
    <SwitchRow
      id="rememberAddressesToggle"
      title="Remember wallet addresses for swaps"
      text="Save each wallet’s receive address when you unlock it, so swap forms can offer your own Zuderud Eviduv addresses as the destination. Addresses only — never keys. Clear forgets everything saved so far."
      noteId={rememberAddressesRow.noteId}
    >
      <button id="btnClearKnownAddresses" class="button compact" type="button">
        Clear
      </button>
    </SwitchRow>
  );
}

export function showSecurityRows(config: WindowConfiguration): void {
  showAutoLock(config);
  showCrossChainUnlock(config);
  showRememberAddresses(config);
}

interface SecurityRowsOptions {
  wallet: Session["currentWallet"];
  /** Tells the user what a choice has changed, on pages that have a message line. */
  tell?: (text: string) => void;
}

export function initSecurityRows({ wallet, tell }: SecurityRowsOptions): void {
  const autoLock = $("autoLockSelect");
  autoLock.addEventListener("change", () => {
    void saveChoice(autoLockRow, { autoLockMinutes: Number(autoLock.dataset.value) });
  });
  initCrossChainUnlock(wallet);

  const toggle = $<HTMLInputElement>("rememberAddressesToggle");
  toggle.addEventListener("change", () => void rememberAddresses(toggle.checked, tell));
  const clearButton = $("btnClearKnownAddresses");
  clearButton.addEventListener("click", () => void clearKnownAddresses(clearButton));
}

function showAutoLock({ autoLockMinutes }: WindowConfiguration): void {
  const minutes = String(Number(autoLockMinutes) || 0);
  const isOffered = AUTO_LOCK_OPTIONS.some(({ value }) => value === minutes);
  showDropdown($("autoLockSelect"), AUTO_LOCK_OPTIONS, isOffered ? minutes : "0");
}

function showRememberAddresses({ rememberWalletAddresses }: WindowConfiguration): void {
  $<HTMLInputElement>("rememberAddressesToggle").checked = rememberWalletAddresses;
}

async function rememberAddresses(
  rememberWalletAddresses: boolean,
  tell?: (text: string) => void,
): Promise<void> {
  if (!(await saveChoice(rememberAddressesRow, { rememberWalletAddresses }))) return;
  tell?.(
    rememberWalletAddresses
      ? "Wallet addresses are remembered at unlock and offered in swap forms."
      : "Wallet addresses are no longer captured or offered. Already-saved addresses stay until you clear them.",
  );
}

async function clearKnownAddresses(button: HTMLElement): Promise<void> {
  try {
    await saveConfiguration({ knownWalletAddresses: [] });
    flashButtonText(button, "Cleared", { variant: "success" });
  } catch {
    flashButtonText(button, "Failed");
  }
}
