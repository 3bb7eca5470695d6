// Shows a new wallet's words in a view of their own. The user can leave it once the words are saved, or
// after answering a question.
import { render, type VNode } from "preact";
import type { MemberTarget } from "../../../contract/records/groups.js";
import { currentChain } from "../page/current-chain.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import type { Session, WalletHolder } from "../session/session.js";
import { $ } from "../ui/dom.js";
import { showNotice } from "../ui/notice.js";
import { askYesOrNo } from "../ui/question.js";
import { isSeedBackupShown, type NewSeed, SeedBackup, introduceWords } from "./seed-backup.js";
import { forgetUnsavedSeed, isSeedUnsaved } from "./unsaved-seeds.js";

interface SeedBackupPage {
  state: WalletHolder;
  session: Pick<Session, "getSessionPassword" | "currentSession" | "onSessionChange">;
  switchView: (view: "seedBackup" | "welcome") => void;
  onViewShown: (listener: (view: string) => void) => void;
  showWallet: () => void;
  /** Fetches the open wallet's words. Throws with the message for the user. */
  fetchSeed: (password: string) => Promise<NewSeed>;
}

let page: SeedBackupPage;

/** Called once at the start of a wallet page. */
export function initSeedBackup(given: SeedBackupPage): void {
  page = given;
  page.onViewShown((view) => {
    if (view !== "seedBackup") clear();
  });
  page.session.onSessionChange(clear);
  addEventListener("pagehide", clear);
}

/** Called after an unlock: a crash may have removed the words, and a new group only shows them on request. */
export async function askAboutUnsavedSeed(): Promise<void> {
  if (!isSeedUnsaved(openWallet())) return;
  const isCurrent = page.session.currentSession();
  const isWanted = await askYesOrNo({
    id: "unsavedSeedDialog",
    title: "Your seed phrase isn't saved yet",
    text: "You haven't confirmed yet that you have written down this new wallet's words. Without them, the wallet can't be restored.",
    no: "Not now",
    yes: "Show seed phrase",
    isUnasked: true,
  });
  if (!isWanted || !isCurrent()) return;
  show(
    <p class="progressLine" role="status">
      <span class="spinner" />
      Loading…
    </p>,
  );
  await backUpSeed();
}

/** Shows the words of the open wallet, or the wallet itself with the reason why they can't be shown. */
export async function backUpSeed(): Promise<void> {
  const isCurrent = page.session.currentSession();
  try {
    const seed = await page.fetchSeed(page.session.getSessionPassword()!);
    if (isCurrent()) showSeedBackupForWallet(seed);
  } catch (error) {
    if (!isCurrent()) return;
    page.showWallet();
    showNotice({
      id: "seedNotShownDialog",
      title: "Your recovery phrase could not be shown",
      text: `${(error as Error).message} Without it, this wallet can't be restored: write it down from Settings → ${seedRowTitle()} before you receive funds.`,
    });
  }
}

/** `opening` is for a wallet that has to be started before it can be shown. */
export function showSeedBackupForWallet(
  seed: NewSeed,
  opening: { pendingLabel?: string; open: () => unknown } = { open: page.showWallet },
): void {
  const wallet = openWallet();
  const { chain, walletFile } = wallet;
  show(
    <>
      <p class="muted">{introduceWords(seed.words.length)}</p>
      <SeedBackup
        {...seed}
        wallet={`${walletNameFromPath(walletFile, chain)} · ${walletFile}`}
        pendingLabel={opening.pendingLabel}
        onSaved={async () => {
          await forgetUnsavedSeed(wallet);
          await opening.open();
        }}
      />
    </>,
  );
}

/** Returns true if no new words are on screen. If there are any, the user is asked, and may stay with them. */
export async function leaveSeedBackup(): Promise<boolean> {
  if (!isSeedBackupShown()) return true;
  const isCurrent = page.session.currentSession();
  const mayLeave = await askToLeaveSeed(
    "Have you written down your seed phrase?",
    `Without these words, this wallet can't be restored. You can find them again under Settings → ${seedRowTitle()}.`,
  );
  if (mayLeave && isCurrent()) {
    void forgetUnsavedSeed(openWallet());
    page.switchView("welcome");
  }
  return mayLeave;
}

export function askToLeaveSeed(title: string, text: string): Promise<boolean> {
  return askYesOrNo({
    id: "leaveSeedDialog",
    title,
    text,
    no: "Stay here",
    yes: "Leave",
    isDangerous: true,
  });
}

function seedRowTitle(): string {
  return $("btnViewSeed").querySelector(".rowTitle")!.textContent;
}

function openWallet(): MemberTarget {
  return { chain: currentChain(), walletFile: page.state.currentWalletFile };
}

function show(content: VNode): void {
  clear();
  render(content, $("seedBackup"));
  page.switchView("seedBackup");
}

function clear(): void {
  render(null, $("seedBackup"));
}
