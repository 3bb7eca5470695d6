/*
 * Draws the screens of the group wizard: the progress while wallets are created, the summary with
 * retries and recovery phrases, and the backup of one phrase. `Progress` and `Summary` turn the
 * same `WizardWallet` records into rows, and `Phrase` shows the words of one of them. The records
 * are read here but not changed; what the user decides goes out through callbacks. `Summary` keeps
 * state just for the phrase that is being fetched and for the last one that failed to show.
 */
import { Check, X } from "lucide-static";
import type { ComponentChildren } from "preact";
import { useState } from "preact/hooks";
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { NetworkMark } from "../page/network-mark.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import { introduceWords, type NewSeed, SeedBackup } from "../seed/seed-backup.js";
import { Icon } from "../ui/icon.js";

/** One of the wallets that the wizard creates. */
export interface WizardWallet {
  /**
   * Also the key of the wallet's row, so a list must not hold two wallets of one chain.
   */
  chain: Chain;
  /**
   * "creating" and "adding" are the stages that show a spinner. A wallet can be "failed" and still
   * have a `walletFile`.
   */
  status: "pending" | "creating" | "adding" | "done" | "failed";
  /** "" until the wallet exists. */
  walletFile: string;
  /** The message of the last failure; "" after a success. */
  error: string;
  /** The user has confirmed that the words are written down. */
  isPhraseSaved: boolean;
}

/**
 * The `Record` type requires a text for each status, so a new status doesn't compile until it has
 * one here.
 */
const PROGRESS: Record<WizardWallet["status"], string> = {
  pending: "Waiting…",
  creating: "Creating wallet…",
  adding: "Adding to group…",
  done: "Added to group",
  failed: "Failed",
};

/**
 * Depends on the file, not on the status: a wallet that was created but couldn't be added to the
 * group has a phrase to save as well. Without a file there is no phrase yet, so the result is
 * false.
 */
export const isPhraseUnsaved = ({ walletFile, isPhraseSaved }: WizardWallet) =>
  walletFile !== "" && !isPhraseSaved;

interface SummaryProps {
  groupName: string;
  wallets: WizardWallet[];
  /** Throws when the phrase can't be read. */
  onShowPhrase: (wallet: WizardWallet) => Promise<void>;
  onRetry: () => void;
  onReview: () => void;
  onOpen: () => void;
}

export function Progress({ wallets }: { wallets: WizardWallet[] }) {
  return (
    <Screen
      title="Creating group wallets"
      text="Each wallet is created with the group's master password and added to the group."
    >
      <ul class="card groupWallets" aria-live="polite">
        {wallets.map((wallet) => (
          <Row key={wallet.chain} wallet={wallet} text={PROGRESS[wallet.status]} />
        ))}
      </ul>
    </Screen>
  );
}

/**
 * Shown with the outcome of the run. A row offers the phrase until it is saved, and while one
 * phrase is being fetched all the buttons are disabled.
 */
export function Summary(props: SummaryProps) {
  const { groupName, wallets, onShowPhrase, onRetry, onReview, onOpen } = props;
  /** The wallet whose phrase is being fetched. */
  const [awaited, setAwaited] = useState<WizardWallet | null>(null);
  // Holds one failure at a time, with its wallet, so that the reason appears in the right row.
  const [notShown, setNotShown] = useState<{ wallet: WizardWallet; reason: string } | null>(null);
  const isBusy = awaited !== null;

  // Relies on `onShowPhrase` to throw if it fails. The error's message becomes part of the text in
  // the row.
  async function showPhrase(wallet: WizardWallet): Promise<void> {
    setAwaited(wallet);
    // Removes the previous failure, even that of another wallet, before the new attempt.
    setNotShown(null);
    try {
      await onShowPhrase(wallet);
    } catch (error) {
      setNotShown({ wallet, reason: (error as Error).message });
    } finally {
      // Runs after success and failure alike. Otherwise `isBusy` would stay true and the buttons
      // would remain disabled.
      setAwaited(null);
    }
  }

  // Gives the text below the wallet's name, or "" for none. A phrase that couldn't be shown takes
  // precedence over a failed creation, as it answers the user's latest click.
  function findProblem(wallet: WizardWallet): string {
    // Compares the objects themselves, not their chains. If the caller replaces a wallet's record,
    // the message for the old record is no longer shown.
    if (notShown?.wallet === wallet) {
      return `The recovery phrase could not be shown. ${notShown.reason}`;
    }
    return wallet.status === "failed" ? wallet.error || "Failed" : "";
  }

  const done = wallets.filter(({ status }) => status === "done").length;
  // Whatever isn't "done" counts as failed here. With 3 of 4 wallets done, the title is "Almost
  // there", the text says "3 of 4 wallets" and the retry button appears; with 4 of 4 it is "Group
  // ready".
  const hasFailed = done < wallets.length;
  const text = hasFailed
    ? `${done} of ${wallets.length} wallets were created and added to “${groupName}”. The rest can be retried — nothing already created is lost.`
    : `${done} ${done === 1 ? "wallet" : "wallets"} created and added to “${groupName}”. Everything unlocks with the master password now.`;
  return (
    <Screen title={hasFailed ? "Almost there" : "Group ready"} text={text}>
      <ul class="card groupWallets">
        {wallets.map((wallet) => (
          <Row
            key={wallet.chain}
            wallet={wallet}
            text={wallet.isPhraseSaved ? "Phrase saved" : undefined}
            problem={findProblem(wallet)}
            action={
              isPhraseUnsaved(wallet) && (
                <button
                  class="button compact"
                  type="button"
                  disabled={isBusy}
                  aria-label={`Show recovery phrase: ${NETWORKS[wallet.chain].name}`}
                  onClick={() => void showPhrase(wallet)}
                >
                  {wallet === awaited ? "Loading…" : "Show recovery phrase"}
                </button>
              )
            }
          />
        ))}
      </ul>
      {wallets.some(isPhraseUnsaved) && (
        <p class="hint">
          Write down every phrase before you receive funds. A wallet can't be restored without it.
        </p>
      )}
      <div class="dialogButtons">
        {hasFailed && (
          <button class="button" type="button" disabled={isBusy} onClick={onRetry}>
            Retry Failed
          </button>
        )}
        <button class="button" type="button" disabled={isBusy} onClick={onReview}>
          Review Group
        </button>
        {done > 0 && (
          <button class="button primary" type="button" disabled={isBusy} onClick={onOpen}>
            Open a Group Wallet
          </button>
        )}
      </div>
    </Screen>
  );
}

/**
 * The fields of `NewSeed` and both callbacks are passed through to `SeedBackup` unchanged.
 */
interface PhraseProps extends NewSeed {
  wallet: WizardWallet;
  onSaved: () => void;
  onBack: () => void;
}

/**
 * Taking `wallet` out of the props keeps the record out of `backup`. `SeedBackup` gets a label
 * under that name instead: the network's name and the wallet's name, joined by a dot.
 */
export function Phrase({ wallet: { chain, walletFile }, ...backup }: PhraseProps) {
  return (
    <Screen title="Save your recovery phrase" text={introduceWords(backup.words.length)}>
      <SeedBackup
        {...backup}
        phrase="recovery phrase"
        wallet={`${NETWORKS[chain].name} · ${walletNameFromPath(walletFile, chain)}`}
      />
    </Screen>
  );
}

interface ScreenProps {
  title: string;
  text: string;
  children: ComponentChildren;
}

/**
 * The common frame of the screens. `role="status"` lets screen readers announce the header when
 * its text changes.
 */
function Screen({ title, text, children }: ScreenProps) {
  return (
    <>
      <div class="dialogHeader" role="status">
        <h2>{title}</h2>
        <p>{text}</p>
      </div>
      {children}
    </>
  );
}

interface RowProps {
  wallet: WizardWallet;
  text?: string;
  /** Shown below the name, since it can be long. */
  problem?: string;
  /** Shown instead of the text. */
  action?: ComponentChildren;
}

/**
 * `action` replaces the whole status, including its icon and spinner. `Summary` passes false for a
 * wallet without an unsaved phrase, so `||` falls back to the status there.
 */
function Row({ wallet: { chain, status, walletFile }, text, problem, action }: RowProps) {
  const isActive = status === "creating" || status === "adding";
  return (
    <li data-status={status}>
      <div class="row">
        <NetworkMark chain={chain} />
        <span class="rowText">
          <span class="rowTitle">{NETWORKS[chain].name}</span>
          {walletFile && <span class="hint">{walletNameFromPath(walletFile, chain)}</span>}
          {problem && <span class="rowExplanation error">{problem}</span>}
        </span>
        {action || (
          <span class="groupWalletStatus">
            {text}
            {isActive && <span class="spinner" />}
            {status === "done" && <Icon of={Check} />}
            {status === "failed" && <Icon of={X} />}
          </span>
        )}
      </div>
    </li>
  );
}
