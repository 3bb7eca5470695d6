// The modules behind the wallet's balances, history, address and notices, in one bundle for the tests' page.
export {
  isBalanceKnown,
  onBalanceChange,
} from "../../../app/renderer/ethereum/balances/balances.js";
export { initBalances } from "../../../app/renderer/ethereum/balances/balances.js";
export { initHistory } from "../../../app/renderer/ethereum/history/rows.js";
export { initNotices } from "../../../app/renderer/ethereum/notices/index.js";
export { initReceive } from "../../../app/renderer/ethereum/receive/index.js";
export {
  initWalletDisplay,
  renderWallet,
} from "../../../app/renderer/ethereum/session/render-wallet.js";
export { setSessionPassword, state } from "../../../app/renderer/ethereum/state.js";
export { switchView } from "../../../app/renderer/ethereum/views.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
