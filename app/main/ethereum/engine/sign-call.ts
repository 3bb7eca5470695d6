// Signs one contract call and broadcasts it. There is no preview: the user agreed to a fee before the run that
// the call belongs to, and the call is held to that fee.
import { checksumAddress } from "../../../contract/ethereum-address.js";
import type { EthereumToken, EthSendResult } from "../../../contract/records/ethereum.js";
import { waitForDrive } from "../../silent-drives.js";
import { weiToEth } from "../amounts.js";
import { feeReasons, serializeReason } from "../fees/policy.js";
import { feeTiersRaw } from "../fees/read.js";
import type { EthTxPlan } from "../model.js";
import { persistPayload } from "../persist-payload.js";
import { planContractCall } from "../plan/contract-call.js";
import { TxPlanError } from "../plan/error.js";
import { type EthereumSession, isOpen } from "../session.js";
import { beginTransaction } from "./begin-transaction.js";
import { findStuck } from "./earlier-transactions.js";
import { explainReservation, minusReserved, readFunds } from "./reservations.js";
import { signAndSend } from "./sign-and-send.js";

/** How many times the cost shown a call may cost. */
const BRIDGE_STEP_FEE_FACTOR = 2n;
const MAX_CALL_LABELS = 50;

export interface ContractCallRequest {
  to: string;
  data: string;
  valueWei?: bigint;
  /** Estimated for this very call. */
  gasLimit: bigint;
  /** What the call is for, like "Approve USDT". */
  label?: string;
  /** The tokens that the contract takes. Such a call sends no ether. */
  spends?: Pick<EthereumToken, "address" | "symbol" | "decimals"> & { amountAtomic: bigint };
  /** The maximum cost that the user saw before agreeing. */
  shownMaxCostWei?: bigint;
  /** The user agreed to an unusual fee. */
  feeAcknowledged?: boolean;
  /** When the call would start to fail, in epoch milliseconds. */
  validUntil?: number;
  /** Called before anything is written or sent. */
  onSigned?: (hash: string) => void;
}

type CallPlan = Extract<EthTxPlan, { type: "call" }>;

/** `assertGoesOn` is called after every wait until the signature. */
export async function signAndSendCall(
  session: EthereumSession,
  call: ContractCallRequest,
  assertGoesOn: () => void,
): Promise<EthSendResult> {
  if (session.network !== "mainnet") {
    throw new Error(
      `Contract calls can only be signed from an Ethereum mainnet wallet — this wallet is on ${session.network}`,
    );
  }
  await waitForDrive(session.walletFile);
  assertGoesOn();
  const plan = await planCall(session, call, assertGoesOn);
  assertFeeAgreed(plan, call);

  const { label = "", spends, validUntil } = call;
  const asset = spends ?? { symbol: "ETH", decimals: 18, amountAtomic: plan.valueWei };
  let takeLabelBack: (() => void) | undefined;
  try {
    return await signAndSend(session, plan, {
      record: {
        kind: "call",
        to: plan.to,
        label,
        amountAtomic: String(asset.amountAtomic),
        symbol: asset.symbol,
        decimals: asset.decimals,
        ...(spends && { contractAddress: spends.address }),
        ...(validUntil && { validUntil }),
      },
      nonceTaken: `${nameOf(label)}: another transaction was signed from this account while this one was being prepared. It was stopped before signing.`,
      onSigned(hash) {
        takeLabelBack = addLabel(session, hash, label);
        call.onSigned?.(hash);
      },
    });
  } catch (error) {
    takeLabelBack?.();
    throw error;
  }
}

async function planCall(
  session: EthereumSession,
  { to, data, valueWei = 0n, gasLimit, label }: ContractCallRequest,
  assertGoesOn: () => void,
): Promise<CallPlan> {
  const { fields, baseFeeWei, replacingNonce } = await beginTransaction(session, {
    to: checksumAddress(to),
    async chooseFee() {
      const { normal, baseFeeWei } = await feeTiersRaw(session);
      return { ...normal, baseFeeWei };
    },
    assertUnchanged: assertGoesOn,
  });
  if (replacingNonce !== undefined) {
    throw new TxPlanError(
      "other-wallet-payment",
      `${nameOf(label)}: another payment from this account seems to be waiting, perhaps sent from another wallet with the same phrase. Wait until it has gone through, or replace it with a payment on the Send page, then try again. This transaction was stopped before signing.`,
    );
  }
  const stuck = findStuck(session, fields.nonce, baseFeeWei);
  if (stuck) {
    throw new TxPlanError(
      "earlier-transaction-stuck",
      `${nameOf(label)}: it would have to wait, perhaps for hours, for this account's earlier ${stuck}, which offers less than the network charges now. Try again once that has gone through, or raise its fee in another Ethereum wallet with the same recovery phrase. This transaction was stopped before signing.`,
    );
  }
  const { ethWei, reserved } = await readFunds(session);
  assertGoesOn();
  const ethBalanceWei = minusReserved(ethWei, reserved.ethWei);
  try {
    return planContractCall({ ...fields, data, valueWei, gasLimit, ethBalanceWei });
  } catch (error) {
    throw explainReservation(error, { reservedWei: reserved.ethWei });
  }
}

function assertFeeAgreed(
  plan: CallPlan,
  { label, shownMaxCostWei, feeAcknowledged }: ContractCallRequest,
): void {
  const name = nameOf(label);
  const { maxCostWei } = plan;
  const isShown = shownMaxCostWei !== undefined;
  if (isShown && maxCostWei > BRIDGE_STEP_FEE_FACTOR * shownMaxCostWei) {
    throw new TxPlanError(
      "fee-above-shown",
      `${name}: the network fee is now up to ${weiToEth(maxCostWei)} ETH, more than twice the ${weiToEth(shownMaxCostWei)} ETH shown before you confirmed. It was stopped before signing.`,
      { maxCostWei: String(maxCostWei), shownMaxCostWei: String(shownMaxCostWei) },
    );
  }
  const reasons = feeReasons({ ...plan, totalShown: isShown });
  if (reasons.length === 0 || feeAcknowledged === true) return;
  throw new TxPlanError(
    "fee-not-acknowledged",
    `${name}: the network fee is unusually high (up to ${weiToEth(maxCostWei)} ETH) and was not confirmed. It was stopped before signing.`,
    { feeReasons: reasons.map(serializeReason) },
  );
}

/**
 * The label tells the history what a call was for, long after its record is gone. It is saved together with
 * that record. Returns a function that takes it back if nothing was sent.
 */
function addLabel(session: EthereumSession, hash: string, label: string): () => void {
  const { payload } = session;
  const before = payload.callLabels;
  const key = hash.toLowerCase();
  const others = Object.entries<string>(before ?? {}).filter(([other]) => other !== key);
  const labels = Object.fromEntries([...others, [key, label] as const].slice(-MAX_CALL_LABELS));
  payload.callLabels = labels;
  return () => {
    if (!isOpen(session) || payload.callLabels !== labels) return;
    if (before) payload.callLabels = before;
    else delete payload.callLabels;
    persistPayload(session);
  };
}

function nameOf(label: string | undefined): string {
  return label || "This transaction";
}
