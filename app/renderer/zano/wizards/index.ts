// The ways to a new wallet file. The open wallet stays open until one of the forms is submitted.
import type { Chain } from "../../../bridge/networks.js";
import { switchChain } from "../../lib/page/chain-switch.js";
import { $ } from "../../lib/ui/dom.js";
import { secretForms } from "../session/secret-forms.js";
import { getSessionPassword, state } from "../state.js";
import { onViewShown, switchView } from "../views.js";
import { initCreateWallet } from "./create.js";
import { initRestoreWallet } from "./restore.js";
import { createWalletForm, type WalletForm } from "./wallet-form.js";

let createForm: WalletForm;
let restoreForm: WalletForm;
let returnChain: Chain | "" = "";

export const openCreateForm = () => createForm.open();
export const openRestoreForm = () => restoreForm.open();

const isWalletOpen = () => Boolean(getSessionPassword() && state.currentWalletFile);

/** For a form that another chain's page has asked for: its Cancel leads back there. */
export function setWelcomeReturnChain(chain: Chain | ""): void {
  returnChain = chain;
}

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
    btnWelcomeCreate: openCreateForm,
    btnWelcomeRestore: openRestoreForm,
    btnSettingsRestoreWallet: openRestoreForm,
    btnCancelAddWallet: cancelWalletWizard,
    btnCancelRestoreWallet: cancelWalletWizard,
    welcomeBack: leaveWelcome,
  };
  for (const [id, action] of Object.entries(buttons)) {
    $(id).addEventListener("click", () => void action());
  }
  onViewShown((view) => {
    if (view === "wallet") returnChain = "";
  });
}

function cancelWalletWizard(): void {
  secretForms.clearAll();
  const chain = returnChain;
  returnChain = "";
  if (isWalletOpen()) switchView("wallet");
  else if (chain) void switchChain(chain);
  else switchView("welcome");
}

function leaveWelcome(): void {
  if (isWalletOpen()) switchView("wallet");
  else void zano.showNetworkSelector();
}
