// What earlier starts, versions and computers have left for this start to put in order.
export { takeOverFormerNames } from "./former-names.js";
export { removeInterruptedWrites } from "./interrupted-writes.js";
export { followMovedFolder } from "./moved-folder.js";
