// The session's modules in one bundle, so that they share one state in the tests' page.
export { initLock, lockWallet } from "../../../app/renderer/zano/session/lock.js";
export {
  openWalletFile,
  openWalletFromLauncher,
  promptForWallet,
} from "../../../app/renderer/zano/session/open-wallet.js";
export { initSeedViews } from "../../../app/renderer/zano/seed/index.js";
export { getSessionPassword, setSessionPassword, state } from "../../../app/renderer/zano/state.js";
export { initWizards, openCreateForm } from "../../../app/renderer/zano/wizards/index.js";
export { initUnlock } from "../../../app/renderer/zano/session/unlock.js";
