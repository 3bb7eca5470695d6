// The modules behind the wallet's figures, history and address, in one bundle for the tests' page.
export {
  initWalletDisplay,
  onBtcState,
  renderWallet,
} from "../../../app/renderer/bitcoin/account/render-wallet.js";
export { isBalanceKnown, onBalanceChange } from "../../../app/renderer/bitcoin/account/balances.js";
export { initReceive } from "../../../app/renderer/bitcoin/receive/index.js";
export { setSessionPassword, state } from "../../../app/renderer/bitcoin/state.js";
export { switchView } from "../../../app/renderer/bitcoin/views.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
