// What tests put into a page together, so that the modules share their state.
export * from "../../../app/renderer/zano/state.js";
export * from "../../../app/renderer/zano/wallet/index.js";
