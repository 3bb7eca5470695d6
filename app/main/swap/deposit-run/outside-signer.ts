// Has an outside wallet sign and broadcast a deposit's transactions. All that is known of them is its answer.
import type { BridgeDepositStep, BridgeRefusal } from "../../../contract/records/bridge-deposit.js";
import type { BridgeSigner } from "../deposits/signer.js";
import type { OutsideWallet } from "../wallet-connect/outside-wallet.js";
import { refuse } from "./check-request.js";
import { findOpenRequest, noteOpenRequest } from "./deposit-records.js";

/** Nothing was sent, and nothing will be. */
class NotSentError extends Error {
  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message);
  }
}

/** One for each wallet. What it answers makes the wallet the signer of one deposit, or tells why it can't be. */
export function createOutsideSigner(wallet: OutsideWallet) {
  /**
   * Until when a deposit that the wallet was asked for, and said nothing of, can still be made; in epoch milliseconds.
   * Even when the user has cancelled it here, or has closed the application, its request may be open there, and be
   * taken for the next one's.
   */
  let openUntil: number | undefined;
  /** The wallet's answer would still arrive. */
  let isAwaited = false;

  function setOpen(uuid: string, until: number): void {
    openUntil = until;
    noteOpenRequest(uuid, until);
  }

  return async function resolveOutsideSigner(
    onStep: (step: BridgeDepositStep) => void,
  ): Promise<BridgeSigner | BridgeRefusal> {
    openUntil ??= findOpenRequest();
    const openMinutes = Math.ceil((openUntil - Date.now()) / 60_000);
    if (openMinutes > 0) {
      const advice = isAwaited ? "Reject it there, or" : "Reject it there and";
      return refuse(
        `Your wallet was asked for an earlier deposit and may still make it. ${advice} wait ${openMinutes} min, then start again.`,
        "WC_BUSY",
      );
    }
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
      async sendTransaction(transaction, deposit) {
        if (deposit) {
          setOpen(deposit.uuid, deposit.validUntil);
          isAwaited = true;
        }
        const answer = await wallet.requestTransaction(transaction);
        if (deposit) {
          isAwaited = false;
          if (answer.outcome !== "unknown") setOpen(deposit.uuid, 0);
        }
        if (answer.outcome === "sent") return answer.hash;
        if (answer.outcome === "unknown") throw new Error(answer.reason);
        if (answer.outcome === "refused") throw new NotSentError(describeRefusal(answer.reason));
        throw new NotSentError(answer.reason, answer.code);
      },
      isRefusal: (error) => error instanceof NotSentError,
    };
  };
}

function describeRefusal(said: string): string {
  return `Your wallet refused${said && `: "${said}"`}. Nothing was deposited.`;
}
