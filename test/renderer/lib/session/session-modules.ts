// The modules behind a wallet page's sessions, as one bundle.
export { createSession } from "../../../../app/renderer/lib/session/session.js";
export { createWalletSessions } from "../../../../app/renderer/lib/session/wallet-sessions.js";
