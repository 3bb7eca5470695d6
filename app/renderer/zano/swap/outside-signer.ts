// Lets the user's external Ethereum wallet sign deposits to the stablecoin's bridge: the application can't have an
// Ethereum wallet open beside a Zano wallet.
import { createLogger } from "../../lib/logger.js";
import { connectWallet } from "../../lib/swap/connect-wallet.js";
import type { BridgeSigner } from "../../lib/swap-view/page.js";
import { currentSession } from "../state.js";
import { SignerBar } from "./signer-bar.js";

const log = createLogger("wc-bridge");

export const outsideBridgeSigner: BridgeSigner = {
  kind: "walletconnect",
  async prepare() {
    const isCurrent = currentSession();
    const wallet = await connectWallet();
    if (!wallet || !isCurrent()) return null;
    return { account: wallet.account, ask: (request) => zano.wcBridgeDeposit(request) };
  },
  async cancel(runId = "") {
    await zano.wcBridgeCancel({ runId }).catch((error) => log.warn("cancel failed:", error));
  },
  onStep: (listener) => zano.onWcStep(listener),
  Bar: SignerBar,
};
