// The modules of the Send view in one bundle, so that they share one state in the tests' page.
export { initSend } from "../../../app/renderer/monero/send/send-screen.js";
export { setSessionPassword, state } from "../../../app/renderer/monero/state.js";
export { renderWallet } from "../../../app/renderer/monero/wallet/render-wallet.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
