// What the forms for new and restored wallets share on every page. The open wallet stays open until one
// of them is submitted.
import type { Chain } from "../../../contract/networks.js";
import { findBlankProblem } from "../../../contract/typed-password.js";
import { showNetworkSelector, switchChain } from "../page/chain-switch.js";
import { $ } from "../ui/dom.js";
import { runSingleFlight } from "../ui/single-flight.js";

export interface WalletWizardsOptions {
  secretForms: { clearAll: () => void };
  isWalletOpen: () => boolean;
  showWallet: () => void;
  showWelcome: () => void;
}

interface WizardSubmit {
  buttonId: string;
  pendingLabel: string;
  /** Controls to disable in the meantime, if the page doesn't do that otherwise. */
  heldIds?: readonly string[];
  submit: () => Promise<unknown>;
}

export function createWalletWizards(options: WalletWizardsOptions) {
  const { secretForms, isWalletOpen, showWallet, showWelcome } = options;
  let returnChain: Chain | "" = "";

  /** Called for a form that another network's page has requested: its Cancel leads back there. */
  function setWelcomeReturnChain(chain: Chain | ""): void {
    returnChain = chain;
  }

  function cancelWalletWizard(): void {
    // The next step may leave the page without a change of view.
    secretForms.clearAll();
    const chain = returnChain;
    returnChain = "";
    if (isWalletOpen()) showWallet();
    else if (chain) void switchChain(chain);
    else showWelcome();
  }

  function leaveWelcome(): void {
    if (isWalletOpen()) showWallet();
    else void showNetworkSelector();
  }

  return { setWelcomeReturnChain, cancelWalletWizard, leaveWelcome };
}

/** Only one form is submitted at a time. */
export function initWizardSubmit({ submit, ...controls }: WizardSubmit): void {
  $(controls.buttonId).addEventListener("click", () => {
    void runSingleFlight("wallet-wizard", submit, controls);
  });
}

/** Returns whether the passwords can be used, and reports what is wrong with them. */
export function validatePasswords(
  password: string,
  confirmation: string,
  tell: (problem: string) => void,
): boolean {
  // This comes before the comparison, whose result such a blank wouldn't explain.
  const problem = password
    ? findBlankProblem("The password", password)
    : "Enter a wallet password.";
  if (!problem && password === confirmation) return true;
  tell(problem || "Passwords do not match.");
  return false;
}
