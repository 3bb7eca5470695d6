// The Bitcoin wallet as the rest of the main process sees it. Keys, signing and requests to servers stay
// behind this module.
import { checkFilePassword, walletFileKind } from "../../wallets/encrypted-file.js";
import { type Engine, registerEngine } from "../../wallets/engines.js";
import { close } from "./close.js";
import { handleSystemResume } from "./resume.js";
import { getSession, init } from "./session.js";

export const engine: Engine = {
  label: "bitcoin",
  init,
  handleSystemResume,
  close,
  // Compares the number of the opening, not the file path, so a wallet that was closed and opened
  // again no longer matches its old number. With no session the left side is undefined, which
  // equals no number.
  isOpen: ({ instance }) => getSession()?.instance === instance,
  // Works from the file and the password alone and reads no session, so it doesn't depend on a
  // wallet being open.
  checkPassword: async ({ walletFile, password }) =>
    checkFilePassword(walletFileKind("bitcoin"), walletFile, password),
};

// Runs when this module is first imported, so the import itself registers the engine.
registerEngine("bitcoin", engine);

export { close } from "./close.js";
export { estimateFeeTiers } from "./fee-tiers.js";
export { open } from "./open.js";
export { estimateSweep, prepareSend } from "./prepare-send.js";
export { getBalance, getHistory, getReceiveAddress, getSeedForDisplay } from "./reads.js";
export { send } from "./send.js";
export { getBitcoinState } from "./session.js";
export {
  dismissFailedSend,
  dismissRecordsNotice,
  giveUpSend,
  hideGivenUpSend,
} from "./user-actions.js";
export { createWalletFile, restoreWalletFile } from "./wallet-files.js";
