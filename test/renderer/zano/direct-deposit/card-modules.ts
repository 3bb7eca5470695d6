// What the tests of the card put into their page together, so that the modules share their state.
export { loadKeptItems } from "../../../../app/renderer/lib/page/kept-items.js";
export { initReceive } from "../../../../app/renderer/zano/receive/index.js";
export { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
export { switchView } from "../../../../app/renderer/zano/views.js";
