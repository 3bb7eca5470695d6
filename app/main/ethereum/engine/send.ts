// Signs a payment exactly as it was reviewed and hands it out. A payment that may have gone out is never
// reported as failed.
import type { EthSendResult } from "../../../bridge/records/ethereum.js";
import { weiToEth } from "../amounts.js";
import { assertFeeAllowed, serializeReason } from "../fees/policy.js";
import type { EthTxPlan, PendingTx } from "../model.js";
import { TxPlanError } from "../plan/error.js";
import { signTransactionPlan } from "../plan/sign.js";
import { claimNonce } from "./nonces.js";
import { type BroadcastReport, recordAndBroadcast } from "./record-and-broadcast.js";
import { scheduleRefresh } from "./refresh.js";
import {
  AFTER_SEND_REFRESH_MS,
  type EthereumSession,
  type HeldPlan,
  requireSession,
} from "./session.js";

const NONCE_TAKEN =
  "Another transaction was signed from this account after this one was prepared. This one was not signed or sent. Please review it again.";

interface SendArguments {
  planId: string;
  /** The user was shown the unusual fee and agreed. */
  feeAcknowledged?: unknown;
}

/** Fails only when nothing was sent. */
export async function send({ planId, feeAcknowledged }: SendArguments): Promise<EthSendResult> {
  const session = requireSession();
  assertMaySign(session);
  const held = session.plans.find(planId);
  const { plan } = held;
  if (held.account !== session.accountIndex) {
    throw new Error(
      "The active account changed since this transaction was prepared — please review it again",
    );
  }
  assertFeeAllowed(plan);
  assertFeeAcknowledged(held, feeAcknowledged);

  const { hash, report } = signAndRecord(session, held);
  const outcome = await report;
  scheduleRefresh(session, AFTER_SEND_REFRESH_MS);
  return { hash, maxCostWei: String(plan.maxCostWei), nonce: plan.nonce, ...outcome };
}

export function assertMaySign({ authorize }: EthereumSession): void {
  if (!authorize) {
    throw new Error(
      "This wallet was opened without a check on whether it may sign, so it sends nothing.",
    );
  }
  authorize();
}

function assertFeeAcknowledged({ plan, feeReasons }: HeldPlan, feeAcknowledged: unknown): void {
  if (feeReasons.length === 0 || feeAcknowledged === true) return;
  throw new TxPlanError(
    "fee-not-acknowledged",
    `The network fee for this transaction is unusually high (up to ${weiToEth(plan.maxCostWei)} ETH) and has to be confirmed before it is sent.`,
    { feeReasons: feeReasons.map(serializeReason) },
  );
}

/** In one step, so that no other signature can get between and take the same nonce. */
function signAndRecord(
  session: EthereumSession,
  { plan, from }: HeldPlan,
): { hash: string; report: Promise<BroadcastReport> } {
  // The others stand on the same nonce.
  session.plans.clear();
  const release = claimNonce(session, plan.nonce, NONCE_TAKEN);
  try {
    const { hash, rawTransaction } = signTransactionPlan(plan, session.wallet.privateKey);
    const fields = { hash, from, ...describe(plan), createdAt: session.now() };
    return { hash, report: recordAndBroadcast(session, fields, rawTransaction) };
  } finally {
    release();
  }
}

function describe(plan: EthTxPlan) {
  const { nonce, maxCostWei } = plan;
  const common = { nonce, maxCostWei: String(maxCostWei) };
  if (plan.type === "token") {
    const { address, symbol, decimals } = plan.token;
    return {
      ...common,
      kind: "token",
      to: plan.recipient,
      amountAtomic: String(plan.amountAtomic),
      symbol,
      decimals,
      contractAddress: address,
    } satisfies Partial<PendingTx>;
  }
  return {
    ...common,
    kind: "eth",
    to: plan.to,
    amountAtomic: String(plan.valueWei),
    symbol: "ETH",
    decimals: 18,
  } satisfies Partial<PendingTx>;
}
