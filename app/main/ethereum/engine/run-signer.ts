// Signs contract calls, which only the main process can build. One run may need several signatures with
// minutes between them, so permission is checked once, and the run ends with the session or the account that
// it was given for.
import type { EthSendResult } from "../../../contract/records/ethereum.js";
import { isCurrent, requireSession } from "../session.js";
import { holdActiveAccount } from "./accounts.js";
import { type ContractCallRequest, signAndSendCall } from "./sign-call.js";

interface RunSigner {
  /** Every call is signed from this account. */
  address: string;
  /** Throws only if nothing was sent. */
  signAndSendCall(call: ContractCallRequest): Promise<EthSendResult>;
  /** Must be called however the run ends. Until then the user can't switch accounts. */
  end(): void;
}

/** `reason` names the run in messages to the user, like "a bridge deposit". */
export function runSigner(reason?: string): RunSigner {
  const session = requireSession();
  if (!session.authorize) {
    throw new Error(
      "This wallet was opened without a check on whether it may sign, so it signs no contract calls.",
    );
  }
  session.authorize();
  const { address, accountIndex } = session;
  const release = holdActiveAccount(reason);
  let hasEnded = false;

  function assertGoesOn(): void {
    if (!hasEnded && isCurrent(session, accountIndex)) return;
    throw new Error(
      `The wallet was locked or switched while ${reason || "this"} was in progress. Nothing more was signed.`,
    );
  }

  return {
    address,
    async signAndSendCall(call) {
      assertGoesOn();
      return signAndSendCall(session, call, assertGoesOn);
    },
    end() {
      hasEnded = true;
      release();
    },
  };
}
