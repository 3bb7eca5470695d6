// Into a Bitcoin wallet, out of it, and from one to another.
import { setConnectionPhase } from "../../lib/page/connection-pill.js";
import { createWalletSessions } from "../../lib/session/wallet-sessions.js";
import { renderWallet } from "../account/render-wallet.js";
import { currentSession, isUnlocked, isWalletOpen, setSessionPassword, state } from "../state.js";
import { switchView } from "../views.js";
import { secretForms } from "./secret-forms.js";

export const { initUnlock, promptForWallet, openWalletFromLauncher, openWallet, lockWallet } =
  createWalletSessions({
    chain: "bitcoin",
    state,
    session: { setSessionPassword, currentSession, isUnlocked, isWalletOpen },
    engine: bitcoin,
    secretForms,
    setConnectionPhase,
    renderWallet,
    showWallet: () => switchView("account"),
    showWelcome: () => switchView("welcome"),
  });
