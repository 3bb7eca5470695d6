// The start of a wallet page: initialises its features and picks the first view.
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
import { initCapsLock } from "../session/caps-lock.js";
import { vaultClear } from "../session/kept-passwords.js";
import { closeDialogs } from "../ui/close-dialogs.js";
import { initPromptFocus } from "../ui/prompt-focus.js";
import { askBeforeRestart } from "../updates/restart.js";
import { initUpdateReadyPrompt } from "../updates/update-ready.js";
import { initUpdaterUi } from "../updates/updater-ui.js";
import { initWhatsNew } from "../updates/whats-new.js";
import { readKeptItems } from "./read-kept-items.js";
import { tellDamage } from "./tell-damage.js";

/** Null when it can't be read. */
type Configuration = WindowConfiguration | null;

export interface WalletPageStart {
  chain: Chain;
  /** The features that only this page has, by the names used when logging a failure. */
  features: Readonly<Record<string, () => unknown>>;
  isUnlocked: () => boolean;
  /** True when nothing is under way that a lock or a restart would interrupt. */
  isIdle: () => boolean;
  /** Returns false after telling the user that something can't be interrupted. */
  mayCloseWallet: () => boolean;
  /** Asks the user before the window is closed while something is under way that can't be interrupted. */
  holdWindow: (event: BeforeUnloadEvent) => void;
  lockWallet: () => unknown;
  /** Returns "" when there is none. */
  findLastWallet: (config: Configuration) => string | Promise<string>;
  promptForWallet: (walletFile: string) => void;
  showWelcome: () => void;
  /** What another network's page can send the user here to do. For anything else, the welcome view shows. */
  welcomeActions: Readonly<Partial<Record<WelcomeAction, () => unknown>>>;
  setWelcomeReturnChain: (chain: Chain | "") => void;
  /** The work that the first view doesn't need. */
  afterFirstView?: (config: Configuration) => unknown;
}

/** Never rejects: a failure is logged and affects only the feature that failed. */
export async function startWalletPage(page: WalletPageStart): Promise<void> {
  const { chain } = page;
  applyChainBranding(chain);
  // Read at every start, so that a later one doesn't find them.
  const intent = consumeWelcomeIntent(chain);
  const returnChain = consumeReturnChain(chain);
  // Begun here, so that the first view waits only for the slower of this and `readKeptItems`.
  readConfiguration().catch(() => {});
  // Started first, so that the auto-lock also works while the user is asked about an unreadable file.
  startFeatures(chain, sharedFeatures(page));
  await readKeptItems();
  startFeatures(chain, page.features);
  bootstrapTheme();
  await tellDamage();
  page.setWelcomeReturnChain(intent ? returnChain : "");

  // What couldn't be read at first may have been read since.
  const config = await readConfiguration().catch(() => null);
  if (config && config.theme !== getThemePref()) applyTheme(config.theme);
  const isShown = await guard(chain, "first view", () => showFirstView(page, config, intent));
  if (!isShown) page.showWelcome();
  await guard(chain, "later start", () => page.afterFirstView?.(config));
  if (config) await initWhatsNew(config);
}

function startFeatures(chain: Chain, features: WalletPageStart["features"]): void {
  for (const [name, init] of Object.entries(features)) void guard(chain, name, init);
}

function sharedFeatures(page: WalletPageStart) {
  const { isUnlocked, isIdle, mayCloseWallet, holdWindow, lockWallet } = page;
  // Nothing may interrupt the user while they write down new seed words.
  const canInterrupt = () => isIdle() && !isWorkUnattended() && !isSeedBackupShown();
  return {
    scrollLock: initDialogScrollLock,
    capsLock: initCapsLock,
    promptFocus: initPromptFocus,
    windowHold: () => addEventListener("beforeunload", holdWindow),
    updater: initUpdaterUi,
    restart: () => askBeforeRestart(async () => (await leaveSeedBackup()) && mayCloseWallet()),
    chainSwitch: () => askBeforeSwitch(mayCloseWallet),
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

/** What the auto-lock does when no wallet is open. */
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

/** Returns whether the action succeeded. */
async function guard(chain: Chain, name: string, action: () => unknown): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    console.error(`[${chain}] ${name} failed:`, error);
    return false;
  }
}
