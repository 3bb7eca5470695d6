// The page's calls to the open Monero wallet.
import { HANDED_OUT_CODE } from "../../../contract/error-marks.js";
import type { JsonRpcReply, WalletRpcRequest } from "../../../contract/records/wallet-program.js";
import { handle } from "../../handle.js";
import { describeForPage } from "../../request-errors.js";
import { hasGrantFor, spendConfirmRequired } from "../../wallets/password-records.js";
import { rpcRefusal } from "../../wallets/rpc-policy.js";
import { findLargestPayment } from "../payments/largest-coins.js";
import { pay } from "../payments/pay.js";
import { isTimeout, walletRpcCall } from "../rpc/calls.js";
import { refreshMoneroWallet } from "../sync/refresh-wallet.js";
import { changeMoneroAccounts } from "../wallets/change-accounts.js";
import { listMoneroTransfers } from "../wallets/list-transfers.js";
import { whenWhole } from "../wallets/whole-wallet.js";

const CALL_TIMEOUT_MS = 20_000;

/** The methods that need more than a plain call. */
const OPERATIONS: Record<string, (request: WalletRpcRequest) => Promise<JsonRpcReply>> = {
  transfer: ({ params, timeoutMs }) => pay(params, { timeoutMs }),
  get_accounts: (request) => whenWhole().then(() => walletRpcCall(request)),
  refresh: (request) => whenWhole().then(() => refreshMoneroWallet(request)),
  create_account: changeMoneroAccounts,
  label_account: changeMoneroAccounts,
  get_transfers: (request) => whenWhole().then(() => listMoneroTransfers(request)),
};

handle("monero:rpc", async ({ method, params, id, timeoutMs = CALL_TIMEOUT_MS }) => {
  const refusal = rpcRefusal("monero:rpc", method, {
    spendConfirmRequired: spendConfirmRequired(),
    hasGrant: hasGrantFor("monero"),
  });
  if (refusal !== null) return { ok: false, error: refusal };
  const run = OPERATIONS[method] ?? walletRpcCall;
  try {
    return { ok: true, data: await run({ method, params, id, timeoutMs }) };
  } catch (error) {
    const { txid, code } = error as Error & { txid?: string; code?: unknown };
    return {
      ok: false,
      error: describeForPage(error),
      timedOut: isTimeout(error),
      ...(txid && { txid }),
      ...(code === HANDED_OUT_CODE && { code }),
    };
  }
});

handle("monero:largestPayment", ({ accountIndex }) => findLargestPayment(accountIndex));
