// The picker's modules in one bundle, so that they share one state in the test's page.
export * from "../../../../app/renderer/lib/swap/asset-catalogue.js";
export { createAssetPicker } from "../../../../app/renderer/lib/swap/asset-picker.js";
export * from "../../../../app/renderer/lib/swap/swap-assets.js";
