// Makes a wallet of a BIP39 phrase, new or restored, and opens it. The wallet that is open stays so until the
// new one's file is there.
import type { Chain } from "../../../bridge/networks.js";
import type { Session, WalletHolder } from "../session/session.js";
import type { createWalletSessions } from "../session/wallet-sessions.js";
import { initWizardSubmit, validatePasswords } from "../session/wallet-wizards.js";
import { $, setText, submitOnEnter } from "../ui/dom.js";
import { showNotice } from "../ui/notice.js";
import { validateSeed } from "./recovery-phrase.js";

interface NewWallet {
  name: string;
  password: string;
  passphrase: string;
}

export interface NewWalletsOptions {
  chain: Chain;
  state: WalletHolder;
  session: Pick<Session, "currentSession">;
  sessions: Pick<ReturnType<typeof createWalletSessions>, "openWallet">;
  /** The page's bridge object. */
  engine: {
    generateWallet: (wallet: NewWallet & { words: number }) => Promise<{ walletFile: string }>;
    restoreWallet: (wallet: NewWallet & { mnemonic: string }) => Promise<{ walletFile: string }>;
  };
  showWallet: () => void;
  /** Asks for all that the page shows of its wallet. */
  renderWallet: () => Promise<void>;
  /** Shows the phrase of the wallet, whose password has just been confirmed. */
  revealSeed: () => Promise<void>;
}

type Form = "create" | "restore";

const readField = (id: string) => $<HTMLInputElement>(id).value;

export function initNewWallets(options: NewWalletsOptions): void {
  const { chain, state, session, sessions, engine, showWallet, renderWallet } = options;
  let words = 12;

  function initWordsToggle(): void {
    const choices = [...$("createWordsToggle").querySelectorAll<HTMLElement>("[data-words]")];
    for (const choice of choices) {
      choice.addEventListener("click", () => {
        words = Number(choice.dataset.words);
        for (const other of choices) other.ariaPressed = String(other === choice);
      });
    }
  }

  async function createWallet(): Promise<void> {
    const wallet = readWallet("create");
    if (!wallet) return;
    const isOpen = await make("create", wallet, "Creating wallet…", () =>
      engine.generateWallet({ ...wallet, words }),
    );
    if (isOpen) await showNewSeed(wallet.password);
  }

  async function restoreWallet(): Promise<void> {
    const wallet = readWallet("restore");
    if (!wallet) return;
    let mnemonic: string;
    try {
      mnemonic = validateSeed(readField("restoreSeed"), chain);
    } catch (error) {
      return refuse("restore", (error as Error).message);
    }
    await make("restore", wallet, "Restoring wallet…", () =>
      engine.restoreWallet({ ...wallet, mnemonic }),
    );
  }

  /** Answers whether the new wallet is open, after telling what went wrong. */
  async function make(
    form: Form,
    { password }: NewWallet,
    progress: string,
    write: () => Promise<{ walletFile: string }>,
  ): Promise<boolean> {
    tell(form, progress);
    const isCurrent = session.currentSession();
    let isWritten = false;
    try {
      const { walletFile } = await write();
      isWritten = true;
      if (!isCurrent()) throw new Error("The page was locked before it could be opened.");
      await sessions.openWallet({ walletFile, password });
    } catch (error) {
      const { message } = error as Error;
      refuse(form, isWritten ? `The new wallet is among your wallets. ${message}` : message);
      return false;
    }
    showWallet();
    tell(form, "");
    void renderWallet();
    return true;
  }

  async function showNewSeed(password: string): Promise<void> {
    const isCurrent = session.currentSession();
    try {
      await zano.sessionVerify({ password, walletFile: state.currentWalletFile });
      if (isCurrent()) await options.revealSeed();
    } catch (error) {
      if (!isCurrent()) return;
      showNotice({
        id: "seedNotShownDialog",
        title: "Your recovery phrase could not be shown",
        text: `${(error as Error).message} Without it nobody can restore this wallet: write it down from Settings → Show seed phrase before you receive funds.`,
      });
    }
  }

  initWordsToggle();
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
    submit: restoreWallet,
  });
  for (const view of ["addWalletView", "restoreWalletView"]) submitOnEnter($(view));
}

function readWallet(form: Form): NewWallet | null {
  const name = readField(`${form}Name`).trim() || "wallet";
  const password = readField(`${form}Password`);
  const passphrase = readField(`${form}Passphrase`);
  const isUsable = validatePasswords(password, readField(`${form}Password2`), (problem) =>
    refuse(form, problem),
  );
  return isUsable ? { name, password, passphrase } : null;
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
