// Creates a new wallet: first its file, then the seed for the user to write down, and only then the
// wallet program.
import { findZanoPasswordProblem } from "../../../contract/zano-password.js";
import { showSeedBackupForWallet } from "../../lib/seed/back-up-seed.js";
import { noteNewWallet } from "../../lib/seed/note-new-wallet.js";
import { readZanoSeed } from "../../lib/seed/zano-seed.js";
import { initWizardSubmit } from "../../lib/session/wallet-wizards.js";
import { $, setText } from "../../lib/ui/dom.js";
import { startWalletRpc } from "../backend/start-stop.js";
import { bindWallet, showUnlockedWallet } from "../session/open-wallet.js";
import { queuePostUnlockWarmup } from "../session/warmup.js";
import { setSessionPassword } from "../state.js";
import { onViewShown, setUiBusy } from "../views.js";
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
}

/** Returns whether the wallet program accepts the password, and shows the reason if not. */
function checkPassword(): boolean {
  const { value } = $<HTMLInputElement>("addWalletPassword");
  const problem = findZanoPasswordProblem("The password", value);
  const line = $("addWalletPasswordProblem");
  setText(line, problem);
  line.toggleAttribute("hidden", !problem);
  return !problem;
}

async function createWallet(form: WalletForm): Promise<void> {
  if (!checkPassword()) return form.returnToPassword();
  const input = form.read();
  if (!input) return;
  const { password } = input;
  await form.run("Creating wallet…", async () => {
    const { walletFile, checkPage, joinGroup } = await form.makeRoom();
    form.tell("Generating new wallet…");
    // First, so that a window closed before the reply doesn't lose the reminder to save the words.
    await noteNewWallet({ chain: "zano", walletFile });
    const { output } = await zano.walletGenerate({ walletFile, password });
    checkPage();
    form.tell(output);
    await joinGroup(password);
    const words = await readZanoSeed({ walletFile, password });
    checkPage();
    bindWallet(walletFile);
    setSessionPassword(password);
    showSeedBackupForWallet({ words }, { pendingLabel: "Starting...", open: openNewWallet });
    form.clear();
  });
}

async function openNewWallet(): Promise<void> {
  setUiBusy(true, "Starting backend…");
  try {
    const answer = await startWalletRpc().catch((error: Error) => {
      throw new Error(`Backend failed to start: ${error.message}`, { cause: error });
    });
    if (!answer?.ok) throw new Error("The wallet was not started. Please try again.");
    showUnlockedWallet();
    queuePostUnlockWarmup();
  } finally {
    setUiBusy(false);
  }
}
