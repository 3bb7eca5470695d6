// The modules of the Send view in one bundle, so that they share one state in the tests' page.
export { initBalances } from "../../../app/renderer/ethereum/balances/balances.js";
export { initHistory } from "../../../app/renderer/ethereum/history/rows.js";
export { contactStore } from "../../../app/renderer/ethereum/send/contacts.js";
export { initSend } from "../../../app/renderer/ethereum/send/send-screen.js";
export { initWalletDisplay } from "../../../app/renderer/ethereum/session/render-wallet.js";
export { setSessionPassword, state } from "../../../app/renderer/ethereum/state.js";
export { switchView } from "../../../app/renderer/ethereum/views.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
