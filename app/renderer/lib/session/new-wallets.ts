// Submits the forms for new and restored wallets, and then shows the wallet.
import type { Chain } from "../../../contract/networks.js";
import {
  type GroupJoinFieldOptions,
  joinNewWalletToGroup,
  mountGroupJoinField,
} from "../groups/join-field.js";
import { noteNewWallet } from "../seed/note-new-wallet.js";
import { forgetUnsavedSeed } from "../seed/unsaved-seeds.js";
import { $, setText, submitOnEnter } from "../ui/dom.js";
import type { Session } from "./session.js";
import { initWizardSubmit, validatePasswords } from "./wallet-wizards.js";

type Form = "create" | "restore";

export interface NewWallet {
  name: string;
  password: string;
}

/** What a wallet maker gets besides the form's wallet. */
export interface MakerSteps {
  tell: (progress: string) => void;
  /**
   * Await this once the form is known to be valid, before writing anything. The function that it returns
   * records the new wallet and adds it to the form's group; await that before showing the wallet.
   */
  prepareGroup: () => Promise<(walletFile: string) => Promise<void>>;
}

/**
 * Creates the form's wallet, using the network's own fields, and opens it. Throws with the message for the
 * user.
 */
type WalletMaker = (wallet: NewWallet, steps: MakerSteps) => Promise<void>;
export type WalletMakers = Record<Form, WalletMaker>;

export interface NewWalletsOptions extends Pick<
  GroupJoinFieldOptions,
  "onViewShown" | "secretForms"
> {
  chain: Chain;
  session: Pick<Session, "currentSession">;
  makers: WalletMakers;
  /** Returns false after telling the user why the new wallet can't replace the open one. */
  mayCloseWallet: () => boolean;
  showWallet: () => void;
  /** Reloads everything that the page shows of its wallet. */
  renderWallet: (form: Form) => Promise<void>;
  /** Shows the new wallet's seed for the user to write down, and then the wallet. */
  backUpSeed: () => Promise<void>;
}

export const readField = (id: string) => $<HTMLInputElement>(id).value;

export function initNewWallets(options: NewWalletsOptions): void {
  const { session, makers, showWallet, renderWallet, backUpSeed } = options;
  const groupFields = {
    create: mountGroupJoinField({ ...options, form: "create", view: "addWallet" }),
    restore: mountGroupJoinField({ ...options, form: "restore", view: "restoreWallet" }),
  };

  /** Returns whether the wallet is open. If not, the user has been told why. */
  async function submit(form: Form): Promise<boolean> {
    tell(form, "");
    const wallet = readWallet(form);
    if (!wallet) return false;
    if (!options.mayCloseWallet()) return false;
    const steps: MakerSteps = {
      tell: (progress) => tell(form, progress),
      prepareGroup: () => prepareGroup(form, wallet.password),
    };
    try {
      await makers[form](wallet, steps);
      return true;
    } catch (error) {
      refuse(form, (error as Error).message);
      return false;
    }
  }

  async function prepareGroup(form: Form, password: string) {
    const isCurrent = session.currentSession();
    const group = await groupFields[form].prepare();
    if (!isCurrent()) throw new Error("The page was locked before the wallet was created.");
    return async (walletFile: string) => {
      const wallet = { chain: options.chain, walletFile, password };
      // The user has a restored wallet's seed, but a deleted wallet of the same name may have left its mark.
      await (form === "create" ? noteNewWallet(wallet) : forgetUnsavedSeed(wallet));
      await joinNewWalletToGroup(group, wallet, (progress) => tell(form, progress));
    };
  }

  async function createWallet(): Promise<void> {
    if (!(await submit("create"))) return;
    void renderWallet("create");
    await backUpSeed();
    tell("create", "");
  }

  async function restoreWallet(): Promise<void> {
    if (!(await submit("restore"))) return;
    showWallet();
    tell("restore", "");
    void renderWallet("restore");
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
    submit: restoreWallet,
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
  // In a small window the line may be out of sight.
  if (text) line.scrollIntoView({ block: "nearest" });
}

function refuse(form: Form, problem: string): void {
  tell(form, problem, { isProblem: true });
}
