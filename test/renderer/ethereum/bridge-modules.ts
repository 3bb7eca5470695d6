// What the tests of bridge deposits load into their page as one bundle, so that it shares one state.
export { setSessionPassword, state } from "../../../app/renderer/ethereum/state.js";
export { ownBridgeSigner } from "../../../app/renderer/ethereum/swap/bridge-signer.js";
export { applyPendingSwapIntent } from "../../../app/renderer/ethereum/swap/swap-intent.js";
