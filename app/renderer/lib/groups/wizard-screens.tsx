import { Check, X } from "lucide-static";
import type { ComponentChildren } from "preact";
import { type Chain, NETWORKS } from "../../../bridge/networks.js";
import { NetworkMark } from "../page/network-mark.js";
import { Icon } from "../ui/icon.js";

/** One of the wallets that the wizard is to make. */
export interface WizardWallet {
  chain: Chain;
  status: "pending" | "creating" | "adding" | "done" | "failed";
  /** "" until the wallet is made. */
  walletFile: string;
  /** Of the last failure, "" after a success. */
  error: string;
}

const PROGRESS: Record<WizardWallet["status"], string> = {
  pending: "Waiting…",
  creating: "Creating wallet…",
  adding: "Adding to group…",
  done: "Added to group",
  failed: "Failed",
};

interface SummaryProps {
  groupName: string;
  wallets: WizardWallet[];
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

export function Summary({ groupName, wallets, onRetry, onReview, onOpen }: SummaryProps) {
  const done = wallets.filter(({ status }) => status === "done").length;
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
            {...(wallet.status === "done"
              ? { text: "In the group" }
              : { problem: wallet.error || "Failed" })}
          />
        ))}
      </ul>
      <p class="hint">You can view each wallet's recovery phrase any time in its Settings.</p>
      <div class="dialogButtons">
        {hasFailed && (
          <button class="button" type="button" onClick={onRetry}>
            Retry Failed
          </button>
        )}
        <button class="button" type="button" onClick={onReview}>
          Review Group
        </button>
        {done > 0 && (
          <button class="button primary" type="button" onClick={onOpen}>
            Open a Group Wallet
          </button>
        )}
      </div>
    </Screen>
  );
}

interface ScreenProps {
  title: string;
  text: string;
  children: ComponentChildren;
}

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
  /** Can be long, and stands below the name. */
  problem?: string;
}

function Row({ wallet: { chain, status }, text, problem }: RowProps) {
  const isActive = status === "creating" || status === "adding";
  return (
    <li data-status={status}>
      <div class="row">
        <NetworkMark chain={chain} />
        <span class="rowText">
          <span class="rowTitle">{NETWORKS[chain].name}</span>
          {problem && <span class="rowExplanation">{problem}</span>}
        </span>
        <span class="groupWalletStatus">
          {text}
          {isActive && <span class="spinner" />}
          {status === "done" && <Icon of={Check} />}
          {status === "failed" && <Icon of={X} />}
        </span>
      </div>
    </li>
  );
}
