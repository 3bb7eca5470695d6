// The modules behind swaps in one bundle, so that they share one state in the tests' page.
export { initBalances } from "../../../app/renderer/ethereum/balances/balances.js";
export { initHistory } from "../../../app/renderer/ethereum/history/rows.js";
export { initSend } from "../../../app/renderer/ethereum/send/send-screen.js";
export { refreshFeeTiers } from "../../../app/renderer/ethereum/send/fees.js";
export { initWalletDisplay } from "../../../app/renderer/ethereum/session/render-wallet.js";
export { setSessionPassword, state } from "../../../app/renderer/ethereum/state.js";
export { depositPayer } from "../../../app/renderer/ethereum/swap/deposit-payer.js";
export { swapWallet } from "../../../app/renderer/ethereum/swap/swap-wallet.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
export { depositInstructions } from "../../../app/renderer/lib/swap/order/deposit.js";
export { depositPayability } from "../../../app/renderer/lib/swap/order/payability.js";
