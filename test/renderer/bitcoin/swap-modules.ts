// What the tests of swaps load into their page as one bundle, so that it shares one state.
export { initWalletDisplay } from "../../../app/renderer/bitcoin/account/render-wallet.js";
export { setSessionPassword, state } from "../../../app/renderer/bitcoin/state.js";
export { depositPayer } from "../../../app/renderer/bitcoin/swap/deposit-payer.js";
export { initSwapWallet, swapWallet } from "../../../app/renderer/bitcoin/swap/swap-wallet.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
export { depositInstructions } from "../../../app/renderer/lib/swap/order/deposit.js";
