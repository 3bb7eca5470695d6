// Creates a new Monero wallet, or restores one from its seed phrase. The wallet program opens it in the same
// step, which closes the wallet that was open.
import type { OpenedMoneroWallet } from "../../../contract/records/monero.js";
import {
  type MakerSteps,
  type NewWallet,
  readField,
  type WalletMakers,
} from "../../lib/session/new-wallets.js";
import type { WalletSessions } from "../../lib/session/wallet-sessions.js";
import { askYesOrNo } from "../../lib/ui/question.js";
import { startBackend } from "../backend/start.js";
import { seemsToLackWord, validateSeed } from "../seed/seed-phrase.js";
import { currentSession, state } from "../state.js";
import { readRestoreHeight } from "./restore-height.js";

interface Steps extends MakerSteps {
  progress: string;
  make: (wallet: { filename: string; password: string }) => Promise<OpenedMoneroWallet>;
}

const LEFT_TEXT = "The page was locked before the wallet was created.";

export function createWalletMakers({ openWallet }: WalletSessions): WalletMakers {
  async function open({ name, password }: NewWallet, steps: Steps): Promise<void> {
    const isCurrent = currentSession();
    await refuseTakenName(name);
    if (!isCurrent()) throw new Error(LEFT_TEXT);
    const joinGroup = await steps.prepareGroup();
    steps.tell("Starting Monero backend...");
    await openWallet({ walletFile: "", password }, async () => {
      const isWanted = currentSession();
      await startBackend();
      if (!isWanted()) throw new Error(LEFT_TEXT);
      steps.tell(steps.progress);
      const wallet = await steps.make({ filename: name, password });
      await joinGroup(wallet.walletFile);
      return wallet;
    });
  }

  return {
    create: (wallet, steps) =>
      open(wallet, { ...steps, progress: "Creating wallet...", make: monero.createWallet }),
    async restore(wallet, steps) {
      const seed = validateSeed(readField("restoreSeed"));
      const restoreHeight = readRestoreHeight(readField("restoreHeight"));
      if (seemsToLackWord(seed)) await askAboutMissingWord();
      await open(wallet, {
        ...steps,
        progress: "Restoring wallet...",
        make: (made) => monero.restoreWallet({ ...made, seed, restoreHeight }),
      });
      // Set this before the program reports it: until the scan is done, the wallet's balance is 0 whatever it
      // holds.
      state.program = { ...state.program, isScanning: true, scanIsFullScan: true };
    },
  };
}

async function askAboutMissingWord(): Promise<void> {
  const isComplete = await askYesOrNo({
    id: "missingWordDialog",
    title: "Is a word missing?",
    text: "The last of your 24 words stands among the others, too. That is usual for the last of 25 words. So one before it is probably missing, and these would open another, empty wallet.",
    no: "Check the words",
    yes: "Restore anyway",
    isDangerous: true,
  });
  if (!isComplete) throw new Error("Check the words: one of the 25 seems to be missing.");
}

/** Checked before the open wallet is closed: the form's proposed name is the first to be taken. */
async function refuseTakenName(name: string): Promise<void> {
  const wallets = await monero.listWallets();
  if (wallets.some((wallet) => wallet.name === name)) {
    throw new Error("A Monero wallet with that name already exists");
  }
}
