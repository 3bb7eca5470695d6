// What the tests of the Send view load into their page as one bundle, so that it shares one state.
export { initSend } from "../../../app/renderer/monero/send/send-screen.js";
export { setSessionPassword, state } from "../../../app/renderer/monero/state.js";
export { renderWallet } from "../../../app/renderer/monero/wallet/render-wallet.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
