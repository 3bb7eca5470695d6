// The modules behind swaps in one bundle, so that they share one state in the tests' page.
export { initAccounts } from "../../../app/renderer/monero/accounts/account-list.js";
export { setActiveAccount } from "../../../app/renderer/monero/accounts/accounts.js";
export { setSessionPassword, state } from "../../../app/renderer/monero/state.js";
export { depositPayer } from "../../../app/renderer/monero/swap/deposit-payer.js";
export { swapWallet } from "../../../app/renderer/monero/swap/swap-wallet.js";
export { renderWallet } from "../../../app/renderer/monero/wallet/render-wallet.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
export { depositInstructions } from "../../../app/renderer/lib/swap/order/deposit.js";
