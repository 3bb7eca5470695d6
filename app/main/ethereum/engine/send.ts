// Signs a payment exactly as it was reviewed and broadcasts it. A payment that may have gone out is
// never reported as failed.
import type { EthSendResult } from "../../../contract/records/ethereum.js";
import { waitForDrive } from "../../silent-drives.js";
import { withTimeLimit } from "../../time-limit.js";
import { weiToEth } from "../amounts.js";
import { assertFeeAllowed, serializeReason } from "../fees/policy.js";
import { feeTiersRaw } from "../fees/read.js";
import type { EthTxPlan } from "../model.js";
import { TxPlanError } from "../plan/error.js";
import { type EthereumSession, type HeldPlan, isCurrent, requireSession } from "../session.js";
import { signAndSend } from "./sign-and-send.js";

const NONCE_TAKEN =
  "Another transaction was signed from this account after this one was prepared. This one was not signed or sent. Please review it again.";

const ACCOUNT_CHANGED =
  "The active account changed since this transaction was prepared — please review it again";
const PLAN_GONE =
  "This payment, or another one from this account, was confirmed a moment ago. Check your history before you send it again.";
/** How long the user waits for the network's fee before the payment goes out as reviewed. */
const FEE_CHECK_LIMIT_MS = 4_000;

interface SendArguments {
  planId: string;
  /** The user was shown the unusual fee and confirmed it. */
  feeAcknowledged?: unknown;
}

/** Throws only if nothing was sent. */
export async function send({ planId, feeAcknowledged }: SendArguments): Promise<EthSendResult> {
  const session = requireSession();
  assertMaySign(session);
  const held = session.plans.find(planId);
  const { plan } = held;
  if (held.account !== session.accountIndex) {
    throw new Error(ACCOUNT_CHANGED);
  }
  assertFeeAllowed(plan);
  assertFeeAcknowledged(held, feeAcknowledged);
  await waitForDrive(session.walletFile);
  await assertStillCoversBaseFee(session, plan);
  // Meanwhile, the wallet may have been locked, or another click may have signed this very payment.
  if (!isCurrent(session, held.account)) throw new Error(ACCOUNT_CHANGED);
  assertMaySign(session);
  if (!session.plans.delete(planId)) throw new TxPlanError("nonce-taken", PLAN_GONE);
  return signAndSend(session, plan, { record: describe(plan), nonceTaken: NONCE_TAKEN });
}

function assertMaySign({ authorize }: EthereumSession): void {
  if (!authorize) {
    throw new Error(
      "This wallet was opened without a check on whether it may sign, so it sends nothing.",
    );
  }
  authorize();
}

/** The fee can double within the two minutes that a plan is valid. The payment would then hold up all later ones. */
async function assertStillCoversBaseFee(
  session: EthereumSession,
  { maxFeePerGas }: EthTxPlan,
): Promise<void> {
  const ladder = await withTimeLimit(feeTiersRaw(session), FEE_CHECK_LIMIT_MS).catch(() => null);
  if (!ladder?.baseFeeWei || maxFeePerGas >= ladder.baseFeeWei) return;
  throw new TxPlanError(
    "fee-below-base",
    "Nothing was sent. The network's fee has risen above the maximum that you confirmed. Please review the payment again with the new fee.",
    { baseFeeWei: ladder.baseFeeWei },
  );
}

function assertFeeAcknowledged({ plan, feeReasons }: HeldPlan, feeAcknowledged: unknown): void {
  if (feeReasons.length === 0 || feeAcknowledged === true) return;
  throw new TxPlanError(
    "fee-not-acknowledged",
    `The network fee for this transaction is unusually high (up to ${weiToEth(plan.maxCostWei)} ETH) and has to be confirmed before it is sent.`,
    { feeReasons: feeReasons.map(serializeReason) },
  );
}

function describe(plan: EthTxPlan) {
  if (plan.type === "token") {
    const { address, symbol, decimals } = plan.token;
    return {
      kind: "token" as const,
      to: plan.recipient,
      amountAtomic: String(plan.amountAtomic),
      symbol,
      decimals,
      contractAddress: address,
    };
  }
  return {
    kind: "eth" as const,
    to: plan.to,
    amountAtomic: String(plan.valueWei),
    symbol: "ETH",
    decimals: 18,
  };
}
