// Deposits to the stablecoin's bridge that the open wallet signs.
import type {
  BridgeDepositTarget,
  BridgeFeeView,
  BridgeRefusal,
} from "../../../contract/records/bridge-deposit.js";
import { handle } from "../../handle.js";
import { refuse, refuseTarget, refuseWhileOff } from "../../swap/deposit-run/check-request.js";
import { runBridgeDeposit } from "../../swap/deposit-run/run-bridge-deposit.js";
import { cancelBridgeRun } from "../../swap/deposit-run/run-slot.js";
import { depositToken } from "../../swap/deposits/tokens.js";
import { type BridgeFee, quoteBridgeFee, showFee } from "../bridge/fee-quotes.js";
import { resolveOwnSigner } from "../bridge/own-signer.js";
import {
  refuseDeposit,
  refuseForGas,
  refuseForTokens,
  refuseWithoutWallet,
} from "../bridge/refusals.js";
import { getEthereumState } from "../engine/index.js";

handle("eth:bridgePrepare", prepare);
handle("eth:bridgeDeposit", (request) =>
  runBridgeDeposit({
    request,
    stepChannel: "eth:bridgeStep",
    // Passed as a function, so that no signer is looked up merely by putting these arguments
    // together.
    resolveSigner: () => resolveOwnSigner(request),
  }),
);
handle("eth:bridgeCancel", cancelBridgeRun);

/**
 * Tells the page what a deposit would cost, or why it can't be made. Refusals are returned as
 * values, and an error from the fee quote is turned into one, too.
 */
async function prepare(
  target: BridgeDepositTarget,
): Promise<{ ok: true; data: BridgeFeeView } | BridgeRefusal> {
  const state = getEthereumState();
  // The first refusal wins and the later checks don't run. The token check comes last because it
  // has to be awaited, and it uses an address that only makes sense once the wallet check has
  // passed.
  const refusal =
    refuseTarget(target) ??
    refuseWhileOff() ??
    refuseWithoutWallet(state) ??
    refuseDeposit(state, target) ??
    (await refuseForTokens(state.address!, target));
  if (refusal) return refusal;
  let fee: BridgeFee;
  try {
    fee = await quoteBridgeFee(state, depositToken(target.token)!);
  } catch (error) {
    const { message, code } = error as Error & { code?: string };
    // Only `fee-refused` gets another name for the page. Other codes pass unchanged, even a
    // missing one.
    return refuse(message, code === "fee-refused" ? "ETH_FEE_REFUSED" : code);
  }
  // Needs the quoted fee, so it can't join the chain of checks above.
  return refuseForGas(state, fee) ?? { ok: true, data: showFee(fee) };
}
