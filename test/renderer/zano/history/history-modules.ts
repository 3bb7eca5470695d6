// The history's modules in one bundle, so that they share one state in the test's page.
export { loadKeptItems } from "../../../../app/renderer/lib/page/kept-items.js";
export { noteProgramState } from "../../../../app/renderer/zano/backend/program-state.js";
export { initHistory } from "../../../../app/renderer/zano/history/controls.js";
export {
  refreshHistory,
  refreshHistoryAuto,
} from "../../../../app/renderer/zano/history/refresh.js";
export { renderHistoryModels } from "../../../../app/renderer/zano/history/rows.js";
export { refreshNotesStatus } from "../../../../app/renderer/zano/notes/status.js";
export * from "../../../../app/renderer/zano/state.js";
