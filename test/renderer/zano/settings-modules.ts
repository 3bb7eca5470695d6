// The modules behind Settings in one bundle, so that they share one state in the tests' page.
export { loadKeptItems } from "../../../app/renderer/lib/page/kept-items.js";
export { initPluginHost } from "../../../app/renderer/zano/plugin-host.js";
export { finishPendingFullScan, initRescanUi } from "../../../app/renderer/zano/backend/rescan.js";
export { initNotesSync } from "../../../app/renderer/zano/notes/sync.js";
export { lockPage } from "../../../app/renderer/zano/session/lock.js";
export { initSettings } from "../../../app/renderer/zano/settings/index.js";
export { getSessionPassword, setSessionPassword, state } from "../../../app/renderer/zano/state.js";
export { switchView } from "../../../app/renderer/zano/views.js";
export { nextCompatibleNode, pickFastestNode } from "../../../app/renderer/zano/backend/nodes.js";
export { paintSyncDetails } from "../../../app/renderer/lib/sync/sync-details.js";
