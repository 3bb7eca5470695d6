// The last steps of every payment and every contract call, from claiming the nonce to the result.
import type { EthSendResult } from "../../../contract/records/ethereum.js";
import type { EthTxPlan, PendingTx } from "../model.js";
import { signTransactionPlan } from "../plan/sign.js";
import { AFTER_SEND_REFRESH_MS, type EthereumSession } from "../session.js";
import { publishBalance } from "./balance-views.js";
import { assertNonceFree } from "./earlier-transactions.js";
import { recordAndBroadcast } from "./record-and-broadcast.js";
import { scheduleRefresh } from "./refresh.js";

interface Purpose {
  /** What the wallet file says about the transaction, besides what the plan and the signature give. */
  record: Pick<
    PendingTx,
    | "kind"
    | "to"
    | "amountAtomic"
    | "symbol"
    | "decimals"
    | "contractAddress"
    | "label"
    | "validUntil"
  >;
  /** The message for the user if another transaction was signed since this one was planned. */
  nonceTaken: string;
  /** Called before anything is written or sent. */
  onSigned?: (hash: string) => void;
}

/** Throws only if nothing was sent. */
export async function signAndSend(
  session: EthereumSession,
  plan: EthTxPlan,
  { record, nonceTaken, onSigned }: Purpose,
): Promise<EthSendResult> {
  const { nonce } = plan;
  const maxCostWei = String(plan.maxCostWei);
  // The other plans use the same nonce.
  session.plans.clear();
  // Nothing is awaited from here until the record is in the list, so no other signature can take the
  // nonce.
  assertNonceFree(session, nonce, nonceTaken);
  const { hash, rawTransaction } = signTransactionPlan(plan, session.wallet.privateKey);
  onSigned?.(hash);
  const fields = { ...record, hash, nonce, from: session.address, maxCostWei };
  const outcome = await recordAndBroadcast(
    session,
    { ...fields, createdAt: session.now() },
    rawTransaction,
  ).finally(() => publishBalance(session));
  scheduleRefresh(session, AFTER_SEND_REFRESH_MS);
  return { hash, maxCostWei, nonce, ...outcome };
}
