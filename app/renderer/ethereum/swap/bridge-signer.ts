// Lets the open wallet sign deposits to the stablecoin's bridge.
import { createLogger } from "../../lib/logger.js";
import { confirmWithPassword } from "../../lib/session/password-confirm.js";
import type { BridgeSigner } from "../../lib/swap-view/page.js";
import { getEthPriceUsd } from "../prices.js";
import { currentSession, session } from "../state.js";
import { confirmBridgeDeposit } from "./confirm-bridge-deposit.js";

const BRIDGE_DEPOSIT_DECLINED_TEXT = "Deposit cancelled. Nothing was signed.";

const log = createLogger("bridge");

export const ownBridgeSigner: BridgeSigner = {
  kind: "native",
  async prepare(target, payout) {
    const isCurrent = currentSession();
    const answer = await eth.bridgePrepare(target);
    if (!isCurrent()) return null;
    if (!answer.ok) throw new Error(answer.error || "The deposit could not be prepared.");
    const { feeQuoteId, feeReasons } = answer.data;
    if (!(await confirmBridgeDeposit({ target, payout }, answer.data, getEthPriceUsd()))) {
      throw new Error(BRIDGE_DEPOSIT_DECLINED_TEXT);
    }
    if (!(await confirmWithPassword(session.currentWallet)) || !isCurrent()) return null;
    const feeAcknowledged = feeReasons.length > 0;
    return { ask: (request) => eth.bridgeDeposit({ ...request, feeQuoteId, feeAcknowledged }) };
  },
  async cancel(runId = "") {
    await eth.bridgeCancel({ runId }).catch((error) => log.warn("cancel failed:", error));
  },
  onStep: (listener) => eth.onBridgeStep(listener),
};
