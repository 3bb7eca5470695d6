// Restores a wallet from its seed. Its history has to be read from the whole chain, which continues
// behind the wallet view.
import { explainWordCount } from "../../../contract/seed-lengths.js";
import { readTypedWords } from "../../lib/seed/typed-words.js";
import { forgetUnsavedSeed } from "../../lib/seed/unsaved-seeds.js";
import { initWizardSubmit } from "../../lib/session/wallet-wizards.js";
import { $, setText } from "../../lib/ui/dom.js";
import { saveFastestNode } from "../backend/nodes.js";
import { bindWallet, showUnlockedWallet } from "../session/open-wallet.js";
import { queuePostUnlockWarmup } from "../session/warmup.js";
import { setSessionPassword } from "../state.js";
import type { WalletForm } from "./wallet-form.js";

const SEED_LENGTHS = [25, 26];

const read = (id: string) => $<HTMLInputElement>(id).value;

export function initRestoreWallet(form: WalletForm): void {
  initWizardSubmit({
    buttonId: "btnRestoreWalletWizard",
    pendingLabel: "Restoring...",
    submit: () => restoreWallet(form),
  });
}

async function restoreWallet(form: WalletForm): Promise<void> {
  const seedWords = readTypedWords(read("restoreSeedPhrase"));
  const seedPhrase = seedWords.join(" ");
  const seedPassphrase = read("restoreSeedPassphrase");
  const input = form.read(findSeedProblem(seedWords.length));
  if (!input) return;
  const { password } = input;
  let result: string | undefined;
  await form.run("Restoring wallet…", async () => {
    const nodeChosen = saveFastestNode().catch(() => {});
    const { walletFile, checkPage, joinGroup } = await form.makeRoom();
    form.tell("Restoring wallet…");
    const wallet = { walletFile, password, seedPhrase, seedPassphrase };
    const { output } = await zano.walletRestore(wallet);
    await forgetUnsavedSeed({ chain: "zano", walletFile });
    await joinGroup(password);
    // The wallet program reads the node from the configuration when it starts.
    await nodeChosen;
    checkPage();
    bindWallet(walletFile);
    setSessionPassword(password);
    form.clear();
    result = output;
  });
  if (result === undefined) return;
  // The wallet view starts the program, and thereby the scan.
  showUnlockedWallet();
  queuePostUnlockWarmup();
  if (!seedPassphrase) return;
  setText($("restoreResultText"), result);
  $<HTMLDialogElement>("restoreResultDialog").showModal();
}

function findSeedProblem(count: number): string {
  if (!count) return "Enter your seed phrase.";
  if (SEED_LENGTHS.includes(count)) return "";
  return `Seed phrase must be 25 or 26 words. You entered ${count} words.${explainWordCount(count, SEED_LENGTHS)}`;
}
