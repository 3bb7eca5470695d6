// Makes a wallet on each of the networks that the user has chosen for a new group, and adds it to the group, in
// the place of the form that has made the group.
import { render, type VNode } from "preact";
import { type Chain, CHAINS, NETWORKS } from "../../../contract/networks.js";
import { workUnattended } from "../page/unattended-work.js";
import { askToLeaveSeed } from "../seed/back-up-seed.js";
import { forgetUnsavedSeed, noteUnsavedSeed } from "../seed/unsaved-seeds.js";
import { addNewWallet } from "./add-new-wallet.js";
import { notifyGroupsChanged } from "./group-status.js";
import { createGroupWalletMakers, walletNameFromGroupName } from "./group-wallet-makers.js";
import { isPhraseUnsaved, Phrase, Progress, Summary, type WizardWallet } from "./wizard-screens.js";

export interface GroupWizardOptions {
  /** Each screen replaces its whole content. */
  container: HTMLElement;
  groupName: string;
  /** Becomes the password of every wallet, too. */
  masterPassword: string;
  chains: readonly Chain[];
  /** Once, when the user leaves the summary; `failed` counts the wallets that are missing. */
  onFinished: (result: { failed: number }) => void;
  openEntryWallet: () => void;
  showManage: () => void;
}

/**
 * Begins at once. `cleanup` ends the run early, for a dialog that was closed: nothing more is made or shown, and
 * what was made stays.
 */
export function runGroupWizard(options: GroupWizardOptions): { cleanup: () => Promise<void> } {
  const { container, groupName, masterPassword: password } = options;
  const chains = CHAINS.filter((chain) => options.chains.includes(chain));
  const wallets = chains.map((chain): WizardWallet => ({
    chain,
    status: "pending",
    walletFile: "",
    error: "",
    isPhraseSaved: false,
  }));
  const run = new AbortController();
  const { signal } = run;
  const name = walletNameFromGroupName(groupName);
  const makers = createGroupWalletMakers({ name, password }, signal);
  let isClosed = false;

  function show(screen: VNode): void {
    if (signal.aborted) return;
    render(screen, container);
    // What had the focus may have gone with the screen before.
    if (!container.contains(document.activeElement)) container.closest("dialog")?.focus();
  }

  async function makeAll(wanted: WizardWallet[]): Promise<void> {
    if (wanted.some(({ chain, walletFile }) => chain === "monero" && !walletFile)) {
      makers.startMonero();
    }
    await workUnattended(async () => {
      for (const wallet of wanted) if (!signal.aborted) await makeOne(wallet);
    });
    showSummary();
  }

  /** Goes on where it failed the last time: no wallet is made twice. */
  async function makeOne(wallet: WizardWallet): Promise<void> {
    const note = (change: Partial<WizardWallet>) => {
      Object.assign(wallet, change);
      show(<Progress wallets={wallets} />);
    };
    const { chain } = wallet;
    try {
      if (!wallet.walletFile) {
        note({ status: "creating" });
        wallet.walletFile = await makers.make(chain);
        await noteUnsavedSeed(wallet);
        // A password that is kept after a lock would undo it.
        signal.throwIfAborted();
      }
      note({ status: "adding" });
      const refusal = await addNewWallet({ chain, walletFile: wallet.walletFile, password });
      if (refusal) throw new Error(refusal.message || "Couldn't add the wallet to the group.");
      note({ status: "done", error: "" });
    } catch (error) {
      note({ status: "failed", error: (error as Error).message });
    }
  }

  const findFailed = () => wallets.filter(({ status }) => status === "failed");

  function showSummary(): void {
    show(
      <Summary
        groupName={groupName}
        wallets={wallets}
        onShowPhrase={showPhrase}
        onRetry={() => void makeAll(findFailed())}
        onReview={() => void finish(options.showManage)}
        onOpen={() => void finish(options.openEntryWallet)}
      />,
    );
  }

  async function showPhrase(wallet: WizardWallet): Promise<void> {
    const { chain, walletFile } = wallet;
    const words = await makers.readSeed(chain, walletFile);
    show(
      <Phrase
        wallet={wallet}
        words={words}
        onBack={showSummary}
        onSaved={() => {
          wallet.isPhraseSaved = true;
          void forgetUnsavedSeed(wallet);
          showSummary();
        }}
      />,
    );
  }

  /** Returns whether every phrase is saved, or the user goes on without it. */
  async function mayLeave(): Promise<boolean> {
    const unsaved = wallets.filter(isPhraseUnsaved);
    if (!unsaved.length) return true;
    const names = unsaved.map(({ chain }) => NETWORKS[chain].name);
    const isLeft = await askToLeaveSeed(
      "Have you written down every recovery phrase?",
      `Without its words nobody can restore a wallet. Not saved yet: ${names.join(", ")}. You find the words again in each wallet's Settings.`,
    );
    if (isLeft) for (const wallet of unsaved) await forgetUnsavedSeed(wallet);
    return isLeft;
  }

  async function finish(next: () => void): Promise<void> {
    if (!(await mayLeave()) || signal.aborted) return;
    await end();
    // The page may have been locked meanwhile.
    if (isClosed) return;
    options.onFinished({ failed: findFailed().length });
    next();
  }

  async function end(): Promise<void> {
    run.abort();
    await makers.end();
    // The page behind the dialog may list them.
    notifyGroupsChanged();
  }

  void makeAll(wallets);
  return {
    async cleanup() {
      isClosed = true;
      if (!signal.aborted) await end();
    },
  };
}
