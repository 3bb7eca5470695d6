// Requests from pages for the open Zano wallet.
import { handle } from "../../handle.js";
import { describeForPage, QuotedError } from "../../request-errors.js";
import { hasGrantFor, spendConfirmRequired } from "../../wallets/password-records.js";
import { rpcRefusal } from "../../wallets/rpc-policy.js";
import { checkNode, getSimplewalletState, walletRpcCall } from "../program/index.js";

handle("wallet:rpc", async ({ method, params, id, timeoutMs }) => {
  const refuse = () =>
    rpcRefusal("wallet:rpc", method, {
      spendConfirmRequired: spendConfirmRequired(),
      hasGrant: hasGrantFor("zano"),
    });
  const refusal = refuse();
  if (refusal !== null) return { ok: false, error: refusal };
  // The wallet may have been locked since.
  const lastCheck = () => {
    const lateRefusal = refuse();
    if (lateRefusal !== null) throw new Error(lateRefusal);
  };
  try {
    const data = await walletRpcCall({ method, params, id, timeoutMs }, { lastCheck });
    return { ok: true, data };
  } catch (error) {
    const { cause } = error as Error;
    const ownWords = describeForPage(cause instanceof QuotedError ? cause : error);
    return { ok: false, error: describeFailure(error), ownWords };
  }
});

handle("wallet:checkNode", checkNode);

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
