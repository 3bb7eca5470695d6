// Has an outside wallet sign and broadcast a deposit's transactions. Its answers are all that is known about
// them.
import type { BridgeDepositStep, BridgeRefusal } from "../../../contract/records/bridge-deposit.js";
import type { BridgeSigner } from "../deposits/signer.js";
import type { OutsideWallet } from "../wallet-connect/outside-wallet.js";
import { refuse } from "./check-request.js";
import { findOpenRequest, noteOpenRequest } from "./deposit-records.js";

const REFUSED_TEXT = "Your wallet refused. Nothing was deposited.";
const LACKS_ETHER_TEXT =
  "Your wallet refused, because its account doesn't have enough ether for the network fee. Nothing was deposited. Add some ether, then start again.";

/** Nothing was sent, and nothing will be. */
class NotSentError extends Error {
  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message);
  }
}

/** The wallet says so. */
class RefusedError extends NotSentError {}

/**
 * Call this once for each wallet. The returned function makes the wallet the signer of one deposit, or returns
 * why it can't be.
 */
export function createOutsideSigner(wallet: OutsideWallet) {
  /**
   * Until when the wallet can still make a deposit that it was asked for and hasn't answered, in epoch
   * milliseconds. Even after the user has cancelled here or closed the application, the request may still be
   * open in the wallet, and be mistaken for the next deposit's.
   */
  let openUntil: number | undefined;
  /** Whether the wallet's answer could still reach this process. */
  let isAwaited = false;

  function setOpen(uuid: string, until: number): void {
    noteOpenRequest(uuid, until);
    openUntil = until;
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
          try {
            setOpen(deposit.uuid, deposit.validUntil);
          } catch (error) {
            throw new NotSentError((error as Error).message);
          }
          isAwaited = true;
        }
        const answer = await wallet.requestTransaction(transaction);
        if (deposit) {
          isAwaited = false;
          if (answer.outcome !== "unknown") setOpen(deposit.uuid, 0);
        }
        if (answer.outcome === "sent") return answer.hash;
        if (answer.outcome === "unknown") throw new Error("The wallet gave no clear answer");
        if (answer.outcome === "refused") {
          throw new RefusedError(answer.lacksEther ? LACKS_ETHER_TEXT : REFUSED_TEXT);
        }
        throw new NotSentError(answer.reason, answer.code);
      },
      isRefusal: (error) => error instanceof NotSentError,
      isUnproven: (refusal) => refusal instanceof RefusedError,
    };
  };
}
