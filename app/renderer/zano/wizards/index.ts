// The forms that create or restore a wallet, and the ways out of them.
import { createWalletWithChainChoice } from "../../lib/page/chain-choice.js";
import { createWalletWizards } from "../../lib/session/wallet-wizards.js";
import { $ } from "../../lib/ui/dom.js";
import { secretForms } from "../session/secret-forms.js";
import { isWalletOpen } from "../state.js";
import { onViewShown, switchView } from "../views.js";
import { initCreateWallet } from "./create.js";
import { initRestoreWallet } from "./restore.js";
import { createWalletForm, type WalletForm } from "./wallet-form.js";

let createForm: WalletForm;
let restoreForm: WalletForm;

export const openCreateForm = () => createForm.open();
const openRestoreForm = () => restoreForm.open();
export const formOpeners = { onCreateHere: openCreateForm, onRestoreHere: openRestoreForm };

const wizards = createWalletWizards({
  secretForms,
  isWalletOpen,
  showWallet: () => switchView("wallet"),
  showWelcome: () => switchView("welcome"),
});
export const { setWelcomeReturnChain } = wizards;

export function initWizards(): void {
  createForm = createWalletForm({
    view: "addWallet",
    fileName: "wallet.zan",
    locationButtonId: "btnSelectWalletLocation",
  });
  restoreForm = createWalletForm({
    view: "restoreWallet",
    fileName: "restored_wallet.zan",
    locationButtonId: "btnSelectRestoreLocation",
  });
  initCreateWallet(createForm);
  initRestoreWallet(restoreForm);

  const buttons = {
    btnWelcomeCreate: () => createWalletWithChainChoice(formOpeners),
    btnWelcomeRestore: openRestoreForm,
    btnSettingsRestoreWallet: openRestoreForm,
    btnCancelAddWallet: wizards.cancelWalletWizard,
    btnCancelRestoreWallet: wizards.cancelWalletWizard,
    welcomeBack: wizards.leaveWelcome,
  };
  for (const [id, action] of Object.entries(buttons)) {
    $(id).addEventListener("click", () => void action());
  }
  onViewShown((view) => {
    if (view === "wallet") setWelcomeReturnChain("");
  });
}
