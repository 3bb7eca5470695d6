// The page of a network whose wallets are BIP39 phrases that the main process opens without a program: the
// ways into a wallet, out of it and from view to view, and the start.
import type { WindowConfiguration } from "../../../bridge/records/configuration.js";
import type { SeedForDisplay } from "../../../bridge/records/phrase-wallet.js";
import { setConnectionPhase } from "../page/connection-pill.js";
import { startWalletPage, type WalletPageStart } from "../page/start-wallet-page.js";
import { createSeedReveal } from "../seed/seed-reveal.js";
import { createSecretForms } from "../session/secret-fields.js";
import type { Session, WalletHolder } from "../session/session.js";
import { createWalletSessions, type WalletSessionsOptions } from "../session/wallet-sessions.js";
import { createWalletWizards } from "../session/wallet-wizards.js";
import { initWelcome, type WelcomeOptions } from "../session/welcome.js";
import { $ } from "../ui/dom.js";
import { NEW_WALLET_SECRETS } from "./new-wallet-views.js";
import { initNewWallets, type NewWalletsOptions } from "./new-wallets.js";
import { SECRETS } from "./seed-dialogs.js";

type SharedView = "welcome" | "account" | "receive" | keyof typeof NEW_WALLET_SECRETS;

type Engine = WalletSessionsOptions["engine"] &
  NewWalletsOptions["engine"] &
  Pick<WelcomeOptions, "listWallets"> & {
    showSeed: () => Promise<SeedForDisplay>;
    receiveAddress: () => Promise<{ address: string; path: string }>;
  };

interface PhraseWalletPage extends Pick<WalletPageStart, "features" | "isIdle"> {
  chain: "bitcoin" | "ethereum";
  state: WalletHolder;
  session: Session;
  /** The page's bridge object. */
  engine: Engine;
  views: {
    switchView: (view: SharedView) => void;
    onViewShown: (listener: (view: string) => void) => void;
  };
  /** Asks for all that the page shows of its wallet. */
  renderWallet: () => Promise<void>;
  /** For whoever restores the wallet elsewhere. Without a path it is that of a new wallet. */
  describeDerivation: (path?: string) => string;
}

const NEEDS_WALLET = ["sidebarAccountCard", "btnOpenSend", "btnOpenReceive", "navLock"];

export function startPhraseWalletPage(page: PhraseWalletPage): Promise<void> {
  const { chain, state, session, engine, renderWallet, features, isIdle } = page;
  const { switchView, onViewShown } = page.views;
  const { isUnlocked, isWalletOpen } = session;
  const showWallet = () => switchView("account");
  const showWelcome = () => switchView("welcome");
  const getLastWallet = (config: WindowConfiguration) => config[chain].lastWalletPath;

  const secretForms = createSecretForms(NEW_WALLET_SECRETS);
  const sessions = createWalletSessions({
    chain,
    state,
    session,
    engine,
    secretForms,
    setConnectionPhase,
    renderWallet,
    showWallet,
    showWelcome,
  });
  const { setWelcomeReturnChain, cancelWalletWizard, leaveWelcome } = createWalletWizards({
    secretForms,
    isWalletOpen,
    showWallet,
    showWelcome,
  });

  const openCreateForm = () => openForm("addWallet", "create");
  const openRestoreForm = () => openForm("restoreWallet", "restore");

  function openForm(view: SharedView, form: string): void {
    $(`${form}Log`).replaceChildren();
    switchView(view);
    // The name that is proposed gives way to the user's own.
    $<HTMLInputElement>(`${form}Name`).select();
  }

  function initNavigation(): void {
    const actions = {
      navAccount: () => switchView(isWalletOpen() ? "account" : "welcome"),
      navLock: sessions.lockWallet,
      btnOpenReceive: () => switchView("receive"),
      btnWalletSwitch: showWelcome,
      btnWelcomeCreate: openCreateForm,
      btnWelcomeRestore: openRestoreForm,
      btnSettingsRestoreWallet: openRestoreForm,
      btnCancelAddWallet: cancelWalletWizard,
      btnCancelRestore: cancelWalletWizard,
      welcomeBack: leaveWelcome,
    };
    for (const [id, action] of Object.entries(actions)) $(id).addEventListener("click", action);
    session.onSessionChange(() => {
      for (const id of NEEDS_WALLET) $(id).hidden = !isUnlocked();
    });
    onViewShown((view) => {
      secretForms.viewShown(view);
      if (view === "account") setWelcomeReturnChain("");
    });
  }

  function initWizards(): void {
    const { revealSeedDialog } = createSeedReveal({
      secrets: SECRETS,
      fetchSecrets,
      getSessionPassword: session.getSessionPassword,
      getWalletFile: () => state.currentWalletFile,
      currentSession: session.currentSession,
      onSessionChange: session.onSessionChange,
    });
    initNewWallets({
      chain,
      state,
      session,
      sessions,
      engine,
      showWallet,
      renderWallet,
      revealSeed: () => revealSeedDialog(),
    });
  }

  async function fetchSecrets() {
    const [{ mnemonic, passphraseProtected }, receiving] = await Promise.all([
      engine.showSeed(),
      engine.receiveAddress().catch(() => null),
    ]);
    const derivation = page.describeDerivation(receiving?.path);
    return {
      values: { seed: mnemonic, address: receiving?.address ?? "", derivation },
      passphraseProtected,
    };
  }

  async function findLastWallet(config: WindowConfiguration | null): Promise<string> {
    const walletFile = config ? getLastWallet(config).trim() : "";
    // No password opens a file that is gone.
    return walletFile && (await zano.walletFileExists(walletFile)) ? walletFile : "";
  }

  return startWalletPage({
    chain,
    features: {
      navigation: initNavigation,
      welcome: () =>
        initWelcome({
          onViewShown,
          listWallets: engine.listWallets,
          getLastWallet,
          openWallet: sessions.openWalletFromLauncher,
        }),
      wizards: initWizards,
      unlock: sessions.initUnlock,
      ...features,
    },
    isUnlocked,
    isIdle,
    lockWallet: sessions.lockWallet,
    findLastWallet,
    promptForWallet: sessions.promptForWallet,
    showWelcome,
    welcomeActions: { create: openCreateForm, restore: openRestoreForm },
    setWelcomeReturnChain,
  });
}
