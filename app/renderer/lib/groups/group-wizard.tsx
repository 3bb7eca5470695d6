// Creates a wallet on each network that the user has chosen for a new group, and adds it to the group. Replaces
// the form that created the group.
import { render, type VNode } from "preact";
import { type Chain, CHAINS, NETWORKS } from "../../../contract/networks.js";
import { workUnattended } from "../page/unattended-work.js";
import { askToLeaveSeed } from "../seed/back-up-seed.js";
import { noteNewWallet } from "../seed/note-new-wallet.js";
import { forgetUnsavedSeed } from "../seed/unsaved-seeds.js";
import { addNewWallet } from "./add-new-wallet.js";
import { notifyGroupsChanged } from "./group-status.js";
import { createGroupWalletMakers, walletNameFromGroupName } from "./group-wallet-makers.js";
import { isPhraseUnsaved, Phrase, Progress, Summary, type WizardWallet } from "./wizard-screens.js";

export interface GroupWizardOptions {
  /** Each screen replaces its whole content. */
  container: HTMLElement;
  groupName: string;
  /** Also becomes the password of every wallet. */
  masterPassword: string;
  chains: readonly Chain[];
  /** Called once, when the user leaves the summary; `failed` counts the missing wallets. */
  onFinished: (result: { failed: number }) => void;
  openEntryWallet: () => void;
  showManage: () => void;
}

/**
 * Starts at once. `cleanup` ends the run early when the dialog was closed: nothing more is created or shown, and
 * the wallets created so far stay.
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
    // The focused element may have been removed with the previous screen.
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

  /** Continues where it failed last time, so that no wallet is created twice. */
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
        await noteNewWallet(wallet);
        // Adding the wallet caches its password, which would undo a lock.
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
    const seed = await makers.readSeed(chain, walletFile);
    show(
      <Phrase
        wallet={wallet}
        {...seed}
        onBack={showSummary}
        onSaved={() => {
          wallet.isPhraseSaved = true;
          void forgetUnsavedSeed(wallet);
          showSummary();
        }}
      />,
    );
  }

  /** Returns true if every phrase is saved, or if the user goes on without that. */
  async function mayLeave(): Promise<boolean> {
    const unsaved = wallets.filter(isPhraseUnsaved);
    if (!unsaved.length) return true;
    const names = unsaved.map(({ chain }) => NETWORKS[chain].name);
    const isLeft = await askToLeaveSeed(
      "Have you written down every recovery phrase?",
      `A wallet can't be restored without its words. Not saved yet: ${names.join(", ")}. You can find the words again in each wallet's Settings.`,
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
    // The page behind the dialog may list the new wallets.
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
