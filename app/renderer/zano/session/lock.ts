// Leaves the open wallet. The sidebar's lock and the auto-lock keep the wallet program running, so that
// the next unlock needs no restart, unless one is due; a hard lock and the one in Settings stop it.
import { readConfiguration } from "../../lib/page/configuration.js";
import { createWalletLock } from "../../lib/session/wallet-lock.js";
import { endWcPairing } from "../../lib/swap/outside-wallet.js";
import { $, setText } from "../../lib/ui/dom.js";
import { isRestartDue } from "../backend/program-state.js";
import {
  clearBalanceState,
  clearWalletHistoryState,
  stopWalletRpc,
} from "../backend/start-stop.js";
import { isUnlocked, setSessionPassword, state } from "../state.js";
import { cancelWarmup, endUnlock } from "../unlock-state.js";
import { switchView } from "../views.js";
import { renderHeaderBalanceFromCache } from "../wallet/balances/header.js";
import { mayCloseWallet, refuseDuringPayment } from "./close-question.js";
import { secretForms } from "./secret-forms.js";
import { showUnlockOverlay } from "./unlock-prompt.js";

export const { leaveWallet, lockPage, lockToWelcome } = createWalletLock({
  endUnlock,
  setSessionPassword,
  clearPage,
  secretForms,
  showUnlockOverlay,
  showWelcome: () => switchView("welcome"),
});

/** Repaints the sidebar's Lock button, which is an Unlock button while the wallet is locked. */
export async function refreshLockButtonState(): Promise<void> {
  const config = await readConfiguration().catch(() => null);
  const button = $("navLock");
  const walletFile = state.currentWalletFile.trim() || config?.lastWalletPath.trim();
  button.hidden = !isUnlocked() && !walletFile;
  setText(button.querySelector(".navLabel"), isUnlocked() ? "Lock wallet" : "Unlock wallet");
  if (!isUnlocked()) button.title = "Reopen the last wallet";
  else if (config?.hardLock) {
    button.title = "Lock the wallet — stops the wallet process (re-unlock resyncs)";
  } else button.title = "Lock the wallet — backend keeps running for fast re-unlock";
}

/** `lock` decides what the user sees next: `lockPage` or `lockToWelcome`. */
export async function lockWallet(lock = lockPage): Promise<void> {
  if (!state.currentWalletFile) return;
  const config = readConfiguration().catch(() => null);
  if (state.sendInProgress && (await config)?.hardLock && refuseDuringPayment()) return;
  lock();
  const settings = await config;
  const isHard = settings?.hardLock === true;
  const endsProgram = isHard || (settings !== null && isRestartDue(settings));
  await Promise.allSettled([
    endsProgram && stopWalletRpc(),
    isHard ? zano.sessionForget() : zano.sessionClearAuthorization(),
  ]);
}

/** Called when a new wallet replaces the open one, whose file stays as it is. */
export async function teardownWalletSession(): Promise<void> {
  leaveWallet();
  state.currentWalletFile = "";
  await stopWalletRpc().catch(() => {});
}

export function initLock(): void {
  $("btnSettingsLockWallet").addEventListener("click", () => void lockAndStop());
}

async function lockAndStop(): Promise<void> {
  if (!isUnlocked() && !state.currentWalletFile) return;
  if (!mayCloseWallet()) return;
  lockPage();
  await stopWalletRpc().catch(() => {});
}

function clearPage(): void {
  cancelWarmup();
  clearBalanceState();
  clearWalletHistoryState();
  renderHeaderBalanceFromCache();
  void refreshLockButtonState();
  // The next person at the computer must neither see the paired wallet nor send it requests.
  void endWcPairing();
}
