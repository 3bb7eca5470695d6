// What the test puts into a page together, so that the modules share their state.
export * from "../../../../app/renderer/zano/history/index.js";
export * from "../../../../app/renderer/zano/state.js";
