// Creates or restores a wallet with a BIP39 phrase, and opens it. The open wallet stays open until the new
// one's file exists.
import type { Chain } from "../../../contract/networks.js";
import { findBlankProblem } from "../../../contract/typed-password.js";
import {
  type MakerSteps,
  type NewWallet,
  readField,
  type WalletMakers,
} from "../session/new-wallets.js";
import type { Session } from "../session/session.js";
import type { WalletSessions } from "../session/wallet-sessions.js";
import { $ } from "../ui/dom.js";
import { askAboutBlanks } from "./passphrase-question.js";
import { validateSeed } from "./recovery-phrase.js";

/**
 * The passphrase travels beside the wallet's password: it changes which wallet the words open.
 */
type PhraseWallet = NewWallet & { passphrase: string };

export interface NewWalletEngine {
  generateWallet: (wallet: PhraseWallet & { words: number }) => Promise<{ walletFile: string }>;
  restoreWallet: (wallet: PhraseWallet & { mnemonic: string }) => Promise<{ walletFile: string }>;
}

interface PhraseWalletsOptions {
  chain: Chain;
  session: Pick<Session, "currentSession">;
  sessions: Pick<WalletSessions, "openWallet">;
  /** The page's bridge object. */
  engine: NewWalletEngine;
}

export function createPhraseWalletMakers(options: PhraseWalletsOptions): WalletMakers {
  const { chain, session, sessions, engine } = options;

  // Shared by both makers, which differ only in `write`. A failure up to and including joinGroup
  // reaches the caller unchanged; a later one is wrapped, because the file exists by then.
  async function open(
    password: string,
    { prepareGroup }: MakerSteps,
    write: () => Promise<{ walletFile: string }>,
  ): Promise<void> {
    // Taken before the first wait, so that it stands for the session in which the user submitted
    // the form.
    const isCurrent = session.currentSession();
    const joinGroup = await prepareGroup();
    const { walletFile } = await write();
    await joinGroup(walletFile);
    try {
      // Writing can outlast the session. The new wallet must not open on a page that has been
      // locked meanwhile.
      if (!isCurrent()) throw new Error("The page was locked first.");
      await sessions.openWallet({ walletFile, password });
    } catch (error) {
      const reason = (error as Error).message;
      throw new Error(`The new wallet is in your list of wallets, but isn't open. ${reason}`, {
        cause: error,
      });
    }
  }

  return {
    async create(wallet, steps) {
      const passphrase = readField("createPassphrase");
      // A new passphrase with a blank problem is refused outright, whereas restoring asks, since
      // an existing wallet may depend on the blank.
      const problem = findBlankProblem("The seed passphrase", passphrase);
      if (problem) throw new Error(problem);
      // Read before `open` waits for anything, so that a later click on the toggle can't change
      // this wallet.
      const words = readWordCount();
      await open(wallet.password, steps, () => {
        steps.tell("Creating wallet…");
        return engine.generateWallet({ ...wallet, passphrase, words });
      });
    },
    async restore(wallet, steps) {
      // Checked first, so that a phrase of the wrong length fails before any question about the
      // passphrase appears.
      const mnemonic = validateSeed(readField("restoreSeed"), chain);
      const passphrase = await askAboutBlanks(readField("restorePassphrase"));
      // Null means the question was dismissed. An empty passphrase is a valid answer and goes on.
      if (passphrase === null) throw new Error("The wallet wasn't restored.");
      await open(wallet.password, steps, () => {
        steps.tell("Restoring wallet…");
        return engine.restoreWallet({ ...wallet, passphrase, mnemonic });
      });
    },
  };
}

export function initWordsToggle(): void {
  const toggle = $("createWordsToggle");
  const choices = [...toggle.querySelectorAll<HTMLElement>("[data-words]")];
  for (const choice of choices) {
    choice.addEventListener("click", () => {
      // Keeps exactly one choice pressed after a click, which readWordCount relies on.
      for (const other of choices) other.ariaPressed = String(other === choice);
    });
  }
}

function readWordCount(): number {
  // Throws in the next line if no choice is pressed, so the page must start with one:
  // CreateWalletView chooses "12", which becomes the number 12.
  const chosen = $("createWordsToggle").querySelector<HTMLElement>('[aria-pressed="true"]')!;
  return Number(chosen.dataset.words);
}
