// What a page asks of the open Zano wallet.
import { markSendOutcomeUnknown } from "../../../bridge/error-marks.js";
import { handle } from "../../handle.js";
import { replyWasLost } from "../../wallet-program/send-outcome.js";
import { hasGrantFor, spendConfirmRequired } from "../../wallets/password-records.js";
import { broadcastsTransaction, rpcRefusal } from "../../wallets/rpc-policy.js";
import { getSimplewalletState, storeWallet, walletRpcCall } from "../program/index.js";

handle("wallet:rpc", async ({ method, params, id, timeoutMs }) => {
  const refusal = rpcRefusal("wallet:rpc", method, {
    spendConfirmRequired: spendConfirmRequired(),
    hasGrant: hasGrantFor("zano"),
  });
  if (refusal !== null) return { ok: false, error: refusal };
  const mayHavePaid = broadcastsTransaction("wallet:rpc", method);
  try {
    const data = await walletRpcCall({ method, params, id, timeoutMs });
    if (mayHavePaid) void storeWallet();
    return { ok: true, data };
  } catch (error) {
    const failure = describeFailure(error);
    if (!mayHavePaid || !replyWasLost(error)) return { ok: false, error: failure };
    void storeWallet();
    return { ok: false, error: markSendOutcomeUnknown(failure) };
  }
});

function describeFailure(error: unknown): string {
  const { status, lastExitCode, stderrTail } = getSimplewalletState();
  return [
    `${(error as Error).message}\n\nsimplewallet status: ${status}`,
    lastExitCode != null && `\nlast exit code: ${lastExitCode}`,
    stderrTail && `\n\nstderr (tail):\n${stderrTail}`,
  ]
    .filter(Boolean)
    .join("");
}
