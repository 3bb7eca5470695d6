// The modules of the Send view in one bundle, so that they share one state in the tests' page.
export { initWalletDisplay } from "../../../app/renderer/bitcoin/account/render-wallet.js";
export { initContacts } from "../../../app/renderer/bitcoin/send/contacts.js";
export { initSend } from "../../../app/renderer/bitcoin/send/send-screen.js";
export { confirmUnusualFee } from "../../../app/renderer/bitcoin/send/unusual-fee.js";
export { setSessionPassword, state } from "../../../app/renderer/bitcoin/state.js";
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
export { switchView } from "../../../app/renderer/bitcoin/views.js";
