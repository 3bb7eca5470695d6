// The modules behind bridge deposits in one bundle, so that they share one state in the tests' page.
export { setSessionPassword, state } from "../../../app/renderer/ethereum/state.js";
export { ownBridgeSigner } from "../../../app/renderer/ethereum/swap/bridge-signer.js";
export { applyPendingSwapIntent } from "../../../app/renderer/ethereum/swap/swap-intent.js";
