// All that the page does with its Zano wallet.
export { refreshHistory, refreshHistoryAuto } from "../history/index.js";
export { showBaseAddress } from "./address.js";
export { getAssetLogoUrl, populateAssetSelector } from "./asset-selector.js";
export {
  clearBalanceState,
  clearWalletHistoryState,
  isWrongPasswordError,
  noteLiveBackend,
  prewarmStartupCache,
  showUnlockOverlay,
  startWalletRpc,
  stopWalletRpc,
} from "./backend.js";
export {
  describeAsset,
  formatUsd,
  refreshBalance,
  renderHeaderBalance,
  renderHeaderBalanceFromCache,
  renderSidebarAccountCard,
  updateSendDialogBalances,
} from "./balances/index.js";
export { currentSession, ensureAssetWhitelisted, failureText, walletRpc } from "./calls.js";
export { nextCompatibleNode, pickFastestNode } from "./nodes.js";
export {
  getDefaultWalletPath,
  locateSimplewallet,
  paintExeOverride,
  refreshLocateButtonVis,
  resolveExePath,
  suggestWalletPath,
} from "./program.js";
