// A new wallet: its file, then its seed for the user to write down, and only then the wallet program.
import { NEW_PASSWORD, NEW_PASSWORD_RULE } from "../../../bridge/zano-password.js";
import { initWizardSubmit } from "../../lib/session/wallet-wizards.js";
import { $, copyText, setText } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { startWalletRpc } from "../backend/start-stop.js";
import { showSeedBackupForWallet } from "../seed/index.js";
import { bindWallet, showUnlockedWallet } from "../session/open-wallet.js";
import { queuePostUnlockWarmup } from "../session/warmup.js";
import { getSessionPassword, setSessionPassword, state } from "../state.js";
import { onViewShown, setUiBusy, switchView } from "../views.js";
import type { WalletForm } from "./wallet-form.js";

export function initCreateWallet(form: WalletForm): void {
  $("addWalletPassword").addEventListener("input", checkPassword);
  onViewShown((view) => {
    if (view === "addWallet") checkPassword();
  });
  initWizardSubmit({
    buttonId: "btnCreateWalletWizard",
    pendingLabel: "Creating...",
    submit: () => createWallet(form),
  });

  const continueButton = $("btnSeedBackupContinue");
  const acknowledgement = $<HTMLInputElement>("seedBackupAck");
  acknowledgement.addEventListener("change", () => {
    continueButton.toggleAttribute("disabled", !acknowledgement.checked);
  });
  continueButton.addEventListener("click", () => {
    void runSingleFlight("seed-backup-continue", openNewWallet, {
      buttonId: "btnSeedBackupContinue",
      pendingLabel: "Starting...",
    });
  });
  const copyButton = $("btnCopySeedBackup");
  copyButton.addEventListener("click", () => copySeed(copyButton));
}

/** Answers whether the wallet program takes the password, and says so below the field. */
function checkPassword(): boolean {
  const isUsable = NEW_PASSWORD.test($<HTMLInputElement>("addWalletPassword").value);
  const problem = $("addWalletPasswordProblem");
  setText(problem, isUsable ? "" : NEW_PASSWORD_RULE);
  problem.toggleAttribute("hidden", isUsable);
  return isUsable;
}

async function createWallet(form: WalletForm): Promise<void> {
  const input = form.read();
  if (!input || !checkPassword()) return;
  const { name, password } = input;
  await form.run("Creating wallet…", async () => {
    const { walletFile, checkPage, joinGroup } = await form.makeRoom();
    form.tell("Generating new wallet…");
    const { output } = await zano.walletGenerate({ walletFile, password });
    checkPage();
    form.tell(output);
    await joinGroup(password);
    await showSeedBackupForWallet({ walletFile, password, name });
    checkPage();
    bindWallet(walletFile);
    setSessionPassword(password);
    switchView("seedBackup");
    form.clear();
  });
}

async function openNewWallet(): Promise<void> {
  const status = $("seedBackupStatus");
  if (!state.currentWalletFile) {
    return setText(status, "Wallet path not set. Please create the wallet again.");
  }
  if (!getSessionPassword()) {
    return setText(status, "Session password missing. Please create the wallet again.");
  }
  setUiBusy(true, "Starting backend…");
  try {
    const answer = await startWalletRpc();
    if (!answer?.ok) return setText(status, "The wallet was not started. Please try again.");
    showUnlockedWallet();
    queuePostUnlockWarmup();
  } catch (error) {
    setText(status, `Backend failed to start: ${(error as Error).message}`);
  } finally {
    setUiBusy(false);
  }
}

function copySeed(button: HTMLElement): void {
  const chips = [...document.querySelectorAll("#seedBackupWords .seedChip")];
  const words = chips.map((chip) => chip.textContent.replace(/^\d+\.?\s*/, "").trim());
  void copyText(words.join(" "), button);
}
