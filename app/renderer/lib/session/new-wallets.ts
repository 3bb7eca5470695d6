// Submits the forms for a new and for a restored wallet, and shows the wallet that comes of them.
import type { Chain } from "../../../bridge/networks.js";
import {
  type GroupJoinFieldOptions,
  joinNewWalletToGroup,
  mountGroupJoinField,
} from "../groups/join-field.js";
import { $, setText, submitOnEnter } from "../ui/dom.js";
import { showNotice } from "../ui/notice.js";
import type { Session, WalletHolder } from "./session.js";
import { initWizardSubmit, validatePasswords } from "./wallet-wizards.js";

type Form = "create" | "restore";

export interface NewWallet {
  name: string;
  password: string;
}

/** What every form offers besides the wallet. */
export interface MakerSteps {
  tell: (progress: string) => void;
  /**
   * To be awaited once the form is known to be good, before anything is written. Answers what adds the wallet to
   * the group that the form names, to be awaited before the wallet is shown.
   */
  prepareGroup: () => Promise<(walletFile: string) => Promise<void>>;
}

/**
 * Makes the wallet of a form, with what only this network asks for there, and opens it. Fails with what to
 * tell the user.
 */
type WalletMaker = (wallet: NewWallet, steps: MakerSteps) => Promise<void>;
export type WalletMakers = Record<Form, WalletMaker>;

export interface NewWalletsOptions extends Pick<
  GroupJoinFieldOptions,
  "onViewShown" | "secretForms"
> {
  chain: Chain;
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
  const groupFields = {
    create: mountGroupJoinField({ ...options, form: "create", view: "addWallet" }),
    restore: mountGroupJoinField({ ...options, form: "restore", view: "restoreWallet" }),
  };

  /** Answers the wallet once it is open, or null after telling what went wrong. */
  async function submit(form: Form): Promise<NewWallet | null> {
    const wallet = readWallet(form);
    if (!wallet) return null;
    const steps: MakerSteps = {
      tell: (progress) => tell(form, progress),
      prepareGroup: () => prepareGroup(form, wallet.password),
    };
    try {
      await makers[form](wallet, steps);
    } catch (error) {
      refuse(form, (error as Error).message);
      return null;
    }
    showWallet();
    tell(form, "");
    void renderWallet(form);
    return wallet;
  }

  async function prepareGroup(form: Form, password: string) {
    const isCurrent = session.currentSession();
    const group = await groupFields[form].prepare();
    if (!isCurrent()) throw new Error("The page was locked before the wallet was made.");
    return (walletFile: string) => {
      const wallet = { chain: options.chain, walletFile, password };
      return joinNewWalletToGroup(group, wallet, (progress) => tell(form, progress));
    };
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

  const heldIds = [
    "btnCancelAddWallet",
    "btnCancelRestore",
    "btnWalletSwitch",
    "createGroupField",
    "restoreGroupField",
  ];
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
