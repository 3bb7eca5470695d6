// The ways to a new wallet file, and out of their forms.
import { initNewWallets } from "../../lib/phrase-wallet/new-wallets.js";
import { createWalletWizards } from "../../lib/session/wallet-wizards.js";
import { $ } from "../../lib/ui/dom.js";
import { renderWallet } from "../account/render-wallet.js";
import { initSeedViews } from "../seed/index.js";
import { currentSession, isWalletOpen, state } from "../state.js";
import { onViewShown, switchView } from "../views.js";
import { secretForms } from "./secret-forms.js";
import { openWallet } from "./sessions.js";

const showWallet = () => switchView("account");

const { setWelcomeReturnChain, cancelWalletWizard, leaveWelcome } = createWalletWizards({
  secretForms,
  isWalletOpen,
  showWallet,
  showWelcome: () => switchView("welcome"),
});
export { setWelcomeReturnChain };

export const openCreateForm = () => openForm("addWallet", "create");
export const openRestoreForm = () => openForm("restoreWallet", "restore");

export function initWizards(): void {
  initNewWallets({
    chain: "bitcoin",
    state,
    session: { currentSession },
    sessions: { openWallet },
    engine: bitcoin,
    showWallet,
    renderWallet,
    revealSeed: initSeedViews(),
  });
  const buttons = {
    btnWelcomeCreate: openCreateForm,
    btnWelcomeRestore: openRestoreForm,
    btnSettingsRestoreWallet: openRestoreForm,
    btnCancelAddWallet: cancelWalletWizard,
    btnCancelRestore: cancelWalletWizard,
    welcomeBack: leaveWelcome,
  };
  for (const [id, action] of Object.entries(buttons)) $(id).addEventListener("click", action);
  onViewShown((view) => {
    if (view === "account") setWelcomeReturnChain("");
  });
}

function openForm(view: "addWallet" | "restoreWallet", form: "create" | "restore"): void {
  $(`${form}Log`).replaceChildren();
  switchView(view);
  // The name that is proposed gives way to the user's own.
  $<HTMLInputElement>(`${form}Name`).select();
}
