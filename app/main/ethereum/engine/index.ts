// The Ethereum wallet as the rest of the main process sees it. Keys, signing and requests to endpoints stay
// behind this module.
import { checkFilePassword, walletFileKind } from "../../wallets/encrypted-file.js";
import { type Engine, registerEngine } from "../../wallets/engines.js";
import { getSession, init } from "../session.js";
import { close } from "./close.js";
import { handleSystemResume } from "./connect.js";

export const engine: Engine = {
  label: "ethereum",
  init,
  handleSystemResume,
  close,
  isOpen: ({ instance }) => getSession()?.instance === instance,
  checkPassword: async ({ walletFile, password }) =>
    checkFilePassword(walletFileKind("ethereum"), walletFile, password),
};

registerEngine("ethereum", engine);

export { addAccount, getAccounts, renameAccount, setActiveAccount } from "./accounts.js";
export { close } from "./close.js";
export {
  addToken,
  hideToken,
  removeToken,
  readTokenBalance,
  resolveEns,
  tokenBalances,
  tokenMeta,
} from "./contracts.js";
export { estimateFeeTiers, estimatePaymentGas, quoteCallFees } from "./fees.js";
export { explainMissingReceipt } from "../pending/missing-receipt.js";
export { hasReceived } from "./has-received.js";
export { getHistory } from "./history.js";
export { acknowledgeNotice } from "../pending/notices.js";
export { open } from "./open.js";
export { prepareSend } from "./prepare-send.js";
export { getReceiveAddress, getSeedForDisplay } from "./reads.js";
export { refreshBalances } from "./refresh.js";
export { runSigner } from "./run-signer.js";
export { send } from "./send.js";
export { getEthereumState } from "../session.js";
export { createWalletFile, restoreWalletFile } from "./wallet-files.js";
