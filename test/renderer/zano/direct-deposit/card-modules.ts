// The card's modules in one bundle, so that they share one state in the tests' page.
export { loadKeptItems } from "../../../../app/renderer/lib/page/kept-items.js";
export { initReceive } from "../../../../app/renderer/zano/receive/index.js";
export { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
export { switchView } from "../../../../app/renderer/zano/views.js";
