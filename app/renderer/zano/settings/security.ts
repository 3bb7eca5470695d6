// What protects the open wallet. Each choice is saved at once, and its row shows the setting in
// force.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { askPassword, PASSWORD_PROMPT_BUSY_TEXT } from "../../lib/session/password-confirm.js";
import { refuseChoice, saveChoice } from "../../lib/settings/saved-choice.js";
import { initSecurityRows, showSecurityRows } from "../../lib/settings/security-rows.js";
import { $ } from "../../lib/ui/dom.js";
import { refreshLockButtonState } from "../session/lock.js";
import { currentWallet, getSessionPassword } from "../state.js";

const LOCKED = "Unlock the wallet first. Turning this off asks for its password.";

const hardLockRow = { noteId: "hardLockNote", show: showHardLock };
const spendConfirmRow = { noteId: "spendConfirmNote", show: showSpendConfirm };

const getSwitch = (id: "hardLockToggle" | "spendConfirmToggle") => $<HTMLInputElement>(id);

export function showSecurity(config: WindowConfiguration): void {
  showHardLock(config);
  showSpendConfirm(config);
  showSecurityRows(config);
}

export function initSecurity(): void {
  const hardLock = getSwitch("hardLockToggle");
  hardLock.addEventListener("change", () => void changeHardLock(hardLock.checked));
  const spendConfirm = getSwitch("spendConfirmToggle");
  spendConfirm.addEventListener("change", () => void changeSpendConfirm(spendConfirm.checked));
  initSecurityRows({ wallet: currentWallet });
}

function showHardLock({ hardLock }: WindowConfiguration): void {
  getSwitch("hardLockToggle").checked = hardLock;
}

function showSpendConfirm({ spendConfirm }: WindowConfiguration): void {
  getSwitch("spendConfirmToggle").checked = spendConfirm;
}

async function changeHardLock(hardLock: boolean): Promise<void> {
  await saveChoice(hardLockRow, { hardLock });
  await refreshLockButtonState();
}

async function changeSpendConfirm(spendConfirm: boolean): Promise<void> {
  if (!spendConfirm) {
    if (!getSessionPassword()) return refuseChoice(spendConfirmRow, LOCKED);
    const answer = await askPassword({
      ...currentWallet,
      force: true,
      title: "Turn off password confirmation",
      hint: "Enter your wallet password to allow payments without it.",
    });
    const problem = answer === "busy" ? PASSWORD_PROMPT_BUSY_TEXT : "";
    if (answer !== "yes") return refuseChoice(spendConfirmRow, problem);
  }
  await saveChoice(spendConfirmRow, { spendConfirm });
}
