// The modules behind a Monero wallet's accounts, balance, history and address, in one bundle for the tests' page.
export { initAccounts } from "../../../app/renderer/monero/accounts/account-list.js";
export { renderBalanceFigures } from "../../../app/renderer/monero/accounts/accounts.js";
export { initHistory } from "../../../app/renderer/monero/history/rows.js";
export { initReceive } from "../../../app/renderer/monero/receive/index.js";
export { setSessionPassword, state } from "../../../app/renderer/monero/state.js";
export {
  initWalletDisplay,
  renderWallet,
  updateWallet,
} from "../../../app/renderer/monero/wallet/render-wallet.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
