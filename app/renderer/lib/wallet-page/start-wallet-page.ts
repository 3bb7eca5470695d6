// The start of a wallet page: binds what it has, and finds the view to begin with.
import type { Chain } from "../../../contract/networks.js";
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { applyChainBranding } from "../page/branding.js";
import {
  askBeforeSwitch,
  consumeReturnChain,
  consumeWelcomeIntent,
  type WelcomeAction,
} from "../page/chain-switch.js";
import { readConfiguration } from "../page/configuration.js";
import { initDialogScrollLock } from "../page/scroll-lock.js";
import { applyTheme, bootstrapTheme, getThemePref } from "../page/theme.js";
import { isWorkUnattended } from "../page/unattended-work.js";
import { leaveSeedBackup } from "../seed/back-up-seed.js";
import { isSeedBackupShown } from "../seed/seed-backup.js";
import { initAutoLock } from "../session/auto-lock.js";
import { vaultClear } from "../session/kept-passwords.js";
import { RESTART, type ScanLoss, WALLET_CHANGE } from "../sync/scan-loss.js";
import { closeDialogs } from "../ui/close-dialogs.js";
import { askBeforeRestart } from "../updates/restart.js";
import { initUpdateReadyPrompt } from "../updates/update-ready.js";
import { initUpdaterUi } from "../updates/updater-ui.js";
import { initWhatsNew } from "../updates/whats-new.js";
import { readKeptItems } from "./read-kept-items.js";

/** Null when it can't be read. */
type Configuration = WindowConfiguration | null;

export interface WalletPageStart {
  chain: Chain;
  /** What only this page binds, by the names under which a failure is logged. */
  features: Readonly<Record<string, () => unknown>>;
  isUnlocked: () => boolean;
  /** Nothing is under way that a lock or a restart would cut off. */
  isIdle: () => boolean;
  /** Asks before a loss, and tells what can't be cut off. */
  mayCloseWallet: (loss: ScanLoss) => Promise<boolean>;
  lockWallet: () => unknown;
  /** Answers "" when there is none. */
  findLastWallet: (config: Configuration) => string | Promise<string>;
  promptForWallet: (walletFile: string) => void;
  showWelcome: () => void;
  /** What another network's page can have sent the user here for. Anything else ends at the welcome view. */
  welcomeActions: Readonly<Partial<Record<WelcomeAction, () => unknown>>>;
  setWelcomeReturnChain: (chain: Chain | "") => void;
  /** For what the first view doesn't need. */
  afterFirstView?: (config: Configuration) => unknown;
}

/** Never fails: whatever does, is logged and takes only itself along. */
export async function startWalletPage(page: WalletPageStart): Promise<void> {
  const { chain } = page;
  applyChainBranding(chain);
  // Read at every start, so that no later one finds them.
  const intent = consumeWelcomeIntent(chain);
  const returnChain = consumeReturnChain(chain);
  // Side by side, so that the first view waits only for the slower one.
  const configuration = readConfiguration().catch(() => null);
  // The lock runs also while the user is asked about a file that can't be read.
  startFeatures(chain, sharedFeatures(page));
  await readKeptItems();
  startFeatures(chain, page.features);
  bootstrapTheme();
  page.setWelcomeReturnChain(intent ? returnChain : "");

  const config = await configuration;
  if (config && config.theme !== getThemePref()) applyTheme(config.theme);
  const isShown = await guard(chain, "first view", () => showFirstView(page, config, intent));
  if (!isShown) page.showWelcome();
  await guard(chain, "later start", () => page.afterFirstView?.(config));
  if (config) await initWhatsNew(config);
}

function startFeatures(chain: Chain, features: WalletPageStart["features"]): void {
  for (const [name, init] of Object.entries(features)) void guard(chain, name, init);
}

function sharedFeatures({ isUnlocked, isIdle, mayCloseWallet, lockWallet }: WalletPageStart) {
  // New words are to be written down in peace.
  const canInterrupt = () => isIdle() && !isWorkUnattended() && !isSeedBackupShown();
  return {
    scrollLock: initDialogScrollLock,
    updater: initUpdaterUi,
    restart: () =>
      askBeforeRestart(async () => (await leaveSeedBackup()) && mayCloseWallet(RESTART)),
    chainSwitch: () => askBeforeSwitch(() => mayCloseWallet(WALLET_CHANGE)),
    updatePrompt: () => initUpdateReadyPrompt({ isUnlocked, canPrompt: canInterrupt }),
    autoLock: () =>
      initAutoLock({
        getMinutes,
        isUnlocked,
        canLock: canInterrupt,
        onLock: lockWallet,
        forgetPasswords,
      }),
  };
}

async function getMinutes(): Promise<number> {
  return (await readConfiguration()).autoLockMinutes;
}

/** All that a lock does where no wallet is open. */
function forgetPasswords(): void {
  closeDialogs();
  vaultClear();
}

async function showFirstView(
  page: WalletPageStart,
  config: Configuration,
  intent: string,
): Promise<void> {
  const walletFile = intent ? "" : await page.findLastWallet(config);
  if (walletFile) return page.promptForWallet(walletFile);
  page.showWelcome();
  void guard(page.chain, intent, () => page.welcomeActions[intent as WelcomeAction]?.());
}

/** Answers whether the action succeeded. */
async function guard(chain: Chain, name: string, action: () => unknown): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    console.error(`[${chain}] ${name} failed:`, error);
    return false;
  }
}
