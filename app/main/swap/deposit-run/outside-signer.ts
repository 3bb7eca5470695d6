// Has an outside wallet sign and broadcast a deposit's transactions. All that is known of them is its answer.
import type { BridgeRefusal } from "../../../bridge/records/bridge-deposit-run.js";
import type { BridgeDepositStep } from "../../../bridge/records/bridge-deposit.js";
import type { BridgeSigner } from "../deposits/signer.js";
import type { OutsideWallet } from "../wallet-connect/outside-wallet.js";
import { refuse } from "./check-request.js";

/** Nothing was sent, and nothing will be. */
class NotSentError extends Error {
  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message);
  }
}

export async function resolveOutsideSigner(
  wallet: OutsideWallet,
  onStep: (step: BridgeDepositStep) => void,
): Promise<BridgeSigner | BridgeRefusal> {
  let session = wallet.getSession();
  if (session.connected && session.account && !session.onMainnet) {
    onStep({ step: "chain", label: "Switch your wallet to Ethereum" });
    session = await wallet.switchToMainnet();
  }
  if (!session.connected || !session.account) {
    return refuse("Connect an Ethereum wallet first.", "WC_NO_SESSION");
  }
  if (!session.onMainnet) {
    return refuse("Switch your wallet to the Ethereum network, then try again.");
  }
  return {
    account: session.account.toLowerCase(),
    async sendTransaction(transaction) {
      const answer = await wallet.requestTransaction(transaction);
      if (answer.outcome === "sent") return answer.hash;
      if (answer.outcome === "unknown") throw new Error(answer.reason);
      throw new NotSentError(answer.reason, "code" in answer ? answer.code : undefined);
    },
    isRefusal: (error) => error instanceof NotSentError,
  };
}
