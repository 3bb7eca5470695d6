// What a wallet page makes its sessions of, as one bundle.
export { createSession } from "../../../../app/renderer/lib/session/session.js";
export { createUnlockAttempts } from "../../../../app/renderer/lib/session/unlock-attempts.js";
export { createUnlockOverlay } from "../../../../app/renderer/lib/session/unlock-overlay.js";
export { createWalletLock } from "../../../../app/renderer/lib/session/wallet-lock.js";
export { createWalletSwitch } from "../../../../app/renderer/lib/session/wallet-switch.js";
