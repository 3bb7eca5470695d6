// Signs a deposit's transactions with the open wallet, within the fee that the user was shown.
import { AUTHORIZATION_REQUIRED_ERROR } from "../../../contract/error-marks.js";
import type {
  BridgeRefusal,
  OwnBridgeDepositRequest,
} from "../../../contract/records/bridge-deposit.js";
import type { EthereumState } from "../../../contract/records/ethereum.js";
import { refuse } from "../../swap/deposit-run/check-request.js";
import { toUnits } from "../../swap/deposits/amounts.js";
import type { BridgeSigner } from "../../swap/deposits/signer.js";
import { depositToken } from "../../swap/deposits/tokens.js";
import { getEthereumState, explainMissingReceipt, runSigner } from "../engine/index.js";
import { isSameHex } from "../same-hex.js";
import { type BridgeFee, findShownFee, shownFees } from "./fee-quotes.js";
import { refuseDeposit, refuseForGas, refuseForTokens, refuseWithoutWallet } from "./refusals.js";

type RunSigner = ReturnType<typeof runSigner>;

/** Returns a refusal, before anything is signed, if the wallet can't finish the deposit. */
export async function resolveOwnSigner(
  request: OwnBridgeDepositRequest,
): Promise<BridgeSigner | BridgeRefusal> {
  const state = getEthereumState();
  const refusal = refuseWithoutWallet(state);
  if (refusal) return refusal;
  let signer: RunSigner;
  try {
    signer = runSigner("a bridge deposit");
  } catch (error) {
    const { message } = error as Error;
    if (message !== AUTHORIZATION_REQUIRED_ERROR) throw error;
    return refuse(message, "AUTHORIZATION_REQUIRED");
  }
  // Until the signer has ended, the user can't choose another account.
  try {
    const fee = await agreeOnFee(state, signer.address, request);
    if (!("ok" in fee)) return createSigner(signer, fee, request.amount);
    signer.end();
    return fee;
  } catch (error) {
    signer.end();
    throw error;
  }
}

async function agreeOnFee(
  state: EthereumState,
  account: string,
  request: OwnBridgeDepositRequest,
): Promise<BridgeFee | BridgeRefusal> {
  const { feeQuoteId, feeAcknowledged, token } = request;
  const fee = findShownFee(feeQuoteId, state, token);
  const notReviewed = refuse(
    "The network fee for this deposit has to be reviewed again before it can start.",
    "ETH_FEE_NOT_REVIEWED",
  );
  if (!fee) return notReviewed;
  if (fee.reasons.length > 0 && feeAcknowledged !== true) {
    return refuse(
      "The network fee for this deposit is unusually high and has to be confirmed before it can start.",
      "ETH_FEE_NOT_CONFIRMED",
    );
  }
  const refusal =
    refuseDeposit(state, request) ??
    (await refuseForTokens(account, request)) ??
    refuseForGas(state, fee);
  if (refusal) return refusal;
  // Another deposit may have used this quote in the meantime.
  return shownFees.delete(feeQuoteId) ? fee : notReviewed;
}

function createSigner(signer: RunSigner, fee: BridgeFee, amount: string): BridgeSigner {
  const token = depositToken(fee.token)!;
  const spends = { ...token, amountAtomic: toUnits(amount, token.decimals) };
  return {
    account: signer.address.toLowerCase(),
    sendTransaction({ to, data, value, gas }, deposit) {
      const isApproval = isSameHex(to, token.address);
      return signer.signAndSendCall({
        to,
        data,
        valueWei: BigInt(value),
        gasLimit: BigInt(gas),
        ...(isApproval
          ? { label: `Approve ${token.symbol}`, shownMaxCostWei: fee.approveWei }
          : { label: "Bridge deposit", shownMaxCostWei: fee.depositWei, spends }),
        feeAcknowledged: fee.reasons.length > 0,
        ...deposit,
      });
    },
    // The engine throws only if nothing was sent.
    isRefusal: () => true,
    givenUp: explainMissingReceipt,
    close: () => signer.end(),
  };
}
