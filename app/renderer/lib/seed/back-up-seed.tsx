// Shows a new wallet's words in a view of their own, which the user leaves once they are saved, or after a
// question.
import { render } from "preact";
import { currentChain } from "../page/current-chain.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import type { Session, WalletHolder } from "../session/session.js";
import { $ } from "../ui/dom.js";
import { showNotice } from "../ui/notice.js";
import { askYesOrNo } from "../ui/question.js";
import { isSeedBackupShown, type NewSeed, SeedBackup } from "./seed-backup.js";

interface SeedBackupPage {
  state: WalletHolder;
  session: Pick<Session, "getSessionPassword" | "currentSession" | "onSessionChange">;
  switchView: (view: "seedBackup" | "welcome") => void;
  onViewShown: (listener: (view: string) => void) => void;
  showWallet: () => void;
  /** Asks for the open wallet's words. Throws with what to tell the user. */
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
      text: `${(error as Error).message} Without it nobody can restore this wallet: write it down from Settings → ${seedRowTitle()} before you receive funds.`,
    });
  }
}

/** `opening` is for a wallet that has to be started before it can be shown. */
export function showSeedBackupForWallet(
  seed: NewSeed,
  opening: { pendingLabel?: string; open: () => unknown } = { open: page.showWallet },
): void {
  const { currentWalletFile } = page.state;
  const name = walletNameFromPath(currentWalletFile, currentChain());
  clear();
  render(
    <SeedBackup
      {...seed}
      wallet={`${name} · ${currentWalletFile}`}
      pendingLabel={opening.pendingLabel}
      onSaved={opening.open}
    />,
    $("seedBackup"),
  );
  page.switchView("seedBackup");
}

/** Returns whether no new words are on screen any more. The user may want to stay with them. */
export async function leaveSeedBackup(): Promise<boolean> {
  if (!isSeedBackupShown()) return true;
  const isCurrent = page.session.currentSession();
  const mayLeave = await askToLeaveSeed(
    "Have you written down your seed phrase?",
    `Without these words nobody can restore this wallet. You find them again under Settings → ${seedRowTitle()}.`,
  );
  if (mayLeave && isCurrent()) page.switchView("welcome");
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

function clear(): void {
  render(null, $("seedBackup"));
}
