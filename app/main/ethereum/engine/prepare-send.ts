// Plans a payment and keeps the plan, so that exactly what the user reviewed is signed.
import type { EthSendPreview, EthSendRequest } from "../../../contract/records/ethereum.js";
import { validateAddress } from "../../addresses/ethereum-address.js";
import { toAtomic } from "../amounts.js";
import { assertCoversBaseFee, feeReasons, serializeReason } from "../fees/policy.js";
import { feeTiersRaw } from "../fees/read.js";
import type { FeeTier } from "../model.js";
import { type EthereumSession, isCurrent, requireSession } from "../session.js";
import { beginTransaction } from "./begin-transaction.js";
import { type PaymentPlan, planEther, planToken } from "./plan-payment.js";

export async function prepareSend(request: EthSendRequest): Promise<EthSendPreview> {
  const session = requireSession();
  const to = checkPayee(request.toAddress);
  const { accountIndex: account, address: from } = session;
  const assertUnchanged = () => {
    if (isCurrent(session, account)) return;
    throw new Error(
      "The active account changed while this transaction was being prepared — please review it again",
    );
  };

  const { replacingNonce, ...start } = await beginTransaction(session, {
    to,
    chooseFee: () => chooseFee(session, request),
    assertUnchanged,
  });
  const amountAtomic = request.sweep ? null : toAtomic(request.amountAtomic);
  const payment = { from, amountAtomic, ...start };
  const plan = request.tokenAddress
    ? await planToken(session, payment, request.tokenAddress)
    : await planEther(session, payment);
  // Otherwise the plan would be signed with the new account's key.
  assertUnchanged();

  const reasons = feeReasons(plan);
  const hold = (held: PaymentPlan) =>
    session.plans.hold({ plan: held, account, from, feeReasons: reasons });
  return {
    planId: hold(plan),
    ...(replacingNonce !== undefined && {
      replacingPlanId: hold({ ...plan, nonce: replacingNonce }),
    }),
    ...describe(plan),
    feeReasons: reasons.map(serializeReason),
  };
}

function checkPayee(address: string): string {
  const verdict = validateAddress(address);
  if (verdict.ok) return verdict.address;
  const reason = verdict.ens ? "Resolve the ENS name to an address before sending" : verdict.reason;
  throw new Error(reason);
}

async function chooseFee(
  session: EthereumSession,
  { maxFeePerGas, maxPriorityFeePerGas, tier }: EthSendRequest,
): Promise<FeeTier> {
  if (maxFeePerGas !== undefined && maxPriorityFeePerGas !== undefined) {
    const fee = {
      maxFeePerGas: toAtomic(maxFeePerGas),
      maxPriorityFeePerGas: toAtomic(maxPriorityFeePerGas),
    };
    // A fee that the user entered doesn't depend on any endpoint's answer.
    const ladder = await feeTiersRaw(session).catch(() => null);
    if (ladder?.baseFeeWei) assertCoversBaseFee(fee, ladder.baseFeeWei);
    return fee;
  }
  const name = tier === "slow" || tier === "fast" ? tier : "normal";
  return (await feeTiersRaw(session))[name];
}

function describe(
  plan: PaymentPlan,
): Omit<EthSendPreview, "planId" | "replacingPlanId" | "feeReasons"> {
  const { type, gasLimit, maxFeePerGas, maxPriorityFeePerGas, maxCostWei, nonce, sweep } = plan;
  const moved =
    plan.type === "token"
      ? {
          to: plan.recipient,
          amountAtomic: String(plan.amountAtomic),
          symbol: plan.token.symbol,
          decimals: plan.token.decimals,
          token: plan.token,
        }
      : { to: plan.to, amountAtomic: String(plan.valueWei), symbol: "ETH", decimals: 18 };
  return {
    type,
    ...moved,
    gasLimit: String(gasLimit),
    maxFeePerGas: String(maxFeePerGas),
    maxPriorityFeePerGas: String(maxPriorityFeePerGas),
    maxCostWei: String(maxCostWei),
    nonce,
    sweep,
  };
}
