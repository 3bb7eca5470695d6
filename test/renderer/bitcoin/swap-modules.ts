// The modules behind swaps in one bundle, so that they share one state in the tests' page.
export { initWalletDisplay } from "../../../app/renderer/bitcoin/account/render-wallet.js";
export { setSessionPassword, state } from "../../../app/renderer/bitcoin/state.js";
export { depositPayer } from "../../../app/renderer/bitcoin/swap/deposit-payer.js";
export { initSwapWallet, swapWallet } from "../../../app/renderer/bitcoin/swap/swap-wallet.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
export { depositInstructions } from "../../../app/renderer/lib/swap/order/deposit.js";
