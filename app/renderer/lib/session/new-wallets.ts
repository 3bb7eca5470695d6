// Submits the forms for a new and for a restored wallet, and shows the wallet that comes of them.
import { $, setText, submitOnEnter } from "../ui/dom.js";
import { showNotice } from "../ui/notice.js";
import type { Session, WalletHolder } from "./session.js";
import { initWizardSubmit, validatePasswords } from "./wallet-wizards.js";

type Form = "create" | "restore";

export interface NewWallet {
  name: string;
  password: string;
}

/**
 * Makes the wallet of a form, with what only this network asks for there, and opens it. Fails with what to
 * tell the user.
 */
type WalletMaker = (wallet: NewWallet, tell: (progress: string) => void) => Promise<void>;
export type WalletMakers = Record<Form, WalletMaker>;

export interface NewWalletsOptions {
  state: WalletHolder;
  session: Pick<Session, "currentSession">;
  makers: WalletMakers;
  showWallet: () => void;
  /** Asks for all that the page shows of its wallet. */
  renderWallet: (form: Form) => Promise<void>;
  /** Shows the seed of the wallet, whose password has just been confirmed. */
  revealSeed: () => Promise<void>;
}

export const readField = (id: string) => $<HTMLInputElement>(id).value;

export function initNewWallets(options: NewWalletsOptions): void {
  const { state, session, makers, showWallet, renderWallet } = options;

  /** Answers the wallet once it is open, or null after telling what went wrong. */
  async function submit(form: Form): Promise<NewWallet | null> {
    const wallet = readWallet(form);
    if (!wallet) return null;
    try {
      await makers[form](wallet, (progress) => tell(form, progress));
    } catch (error) {
      refuse(form, (error as Error).message);
      return null;
    }
    showWallet();
    tell(form, "");
    void renderWallet(form);
    return wallet;
  }

  async function createWallet(): Promise<void> {
    const wallet = await submit("create");
    if (wallet) await showNewSeed(wallet.password);
  }

  async function showNewSeed(password: string): Promise<void> {
    const isCurrent = session.currentSession();
    try {
      await zano.sessionVerify({ password, walletFile: state.currentWalletFile });
      if (isCurrent()) await options.revealSeed();
    } catch (error) {
      if (!isCurrent()) return;
      const name = $("btnViewSeed").querySelector(".rowTitle")!.textContent;
      showNotice({
        id: "seedNotShownDialog",
        title: "Your recovery phrase could not be shown",
        text: `${(error as Error).message} Without it nobody can restore this wallet: write it down from Settings → ${name} before you receive funds.`,
      });
    }
  }

  const heldIds = ["btnCancelAddWallet", "btnCancelRestore", "btnWalletSwitch"];
  initWizardSubmit({
    buttonId: "btnCreateConfirm",
    pendingLabel: "Creating…",
    heldIds,
    submit: createWallet,
  });
  initWizardSubmit({
    buttonId: "btnRestoreConfirm",
    pendingLabel: "Restoring…",
    heldIds,
    submit: () => submit("restore"),
  });
  for (const view of ["addWalletView", "restoreWalletView"]) submitOnEnter($(view));
}

function readWallet(form: Form): NewWallet | null {
  const name = readField(`${form}Name`).trim() || "wallet";
  const password = readField(`${form}Password`);
  const isUsable = validatePasswords(password, readField(`${form}Password2`), (problem) =>
    refuse(form, problem),
  );
  return isUsable ? { name, password } : null;
}

function tell(form: Form, text: string, { isProblem = false } = {}): void {
  const line = $(`${form}Log`);
  setText(line, text);
  line.classList.toggle("error", isProblem);
  // The form may fill the window.
  if (text) line.scrollIntoView({ block: "nearest" });
}

function refuse(form: Form, problem: string): void {
  tell(form, problem, { isProblem: true });
}
