// What the test puts into a page together, so that the modules share their state.
export * from "../../../../app/renderer/lib/swap/asset-catalogue.js";
export { createAssetPicker } from "../../../../app/renderer/lib/swap/asset-picker.js";
export * from "../../../../app/renderer/lib/swap/swap-assets.js";
