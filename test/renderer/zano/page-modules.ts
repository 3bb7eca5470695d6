// Modules in one bundle, so that they share one state in the tests' page.
export * from "../../../app/renderer/zano/state.js";
export { noteProgramState } from "../../../app/renderer/zano/backend/program-state.js";
export { populateAssetSelector } from "../../../app/renderer/zano/wallet/asset-selector.js";
export {
  renderHeaderBalance,
  renderHeaderBalanceFromCache,
} from "../../../app/renderer/zano/wallet/balances/header.js";
export { refreshBalance } from "../../../app/renderer/zano/wallet/balances/refresh.js";
export { updateSendDialogBalances } from "../../../app/renderer/zano/wallet/balances/send-panel.js";
export {
  forgetSidebarFigures,
  renderSidebarAccountCard,
} from "../../../app/renderer/zano/wallet/balances/sidebar-card.js";
export { getMaxSendableAtomic } from "../../../app/renderer/zano/wallet/max-sendable.js";
