// Plans a payment and holds the plan, so that exactly what the user reviewed is signed.
import type { FeeTier, SendPlanPreview, SendRequest } from "../../../bridge/records/bitcoin.js";
import { toSats } from "../amounts.js";
import { assertPlanFeeAllowed, feeWarnings } from "../fee-policy.js";
import { addressToScript, validateAddress } from "../keys.js";
import type { CoinEntry, TxPlan } from "../model.js";
import { recordsHolding, requiredCoins, spendableUtxos } from "../pending/coins.js";
import { isLive } from "../pending/standing.js";
import { confirmationsFor } from "../sync/balance.js";
import { TxPlanError } from "../tx/error.js";
import { estimateSweep as estimateSweepOf, planTransaction } from "../tx/plan.js";
import { estimateFeeTiers } from "./fee-tiers.js";
import { nextAddress } from "./keys.js";
import { assertNoObstacle, obstacleMessage, STILL_READING } from "./obstacles.js";
import { assertRecordsUsable } from "./records.js";
import { type BitcoinSession, getBitcoinState, isOpen, requireSession } from "./session.js";

/** What sending every confirmed coin would cost. Asks nobody and holds nothing. */
export function estimateSweep({ feeRateSatPerVb }: { feeRateSatPerVb: number }): {
  totalSat: string;
  feeSat: string;
} {
  const { utxos, pending } = requireSession();
  const tip = getBitcoinState().tipHeight ?? 0;
  const confirmed = spendableUtxos(utxos, pending).filter(
    ({ height }) => confirmationsFor(height, tip) > 0,
  );
  const { totalSat, feeSat } = estimateSweepOf(confirmed, feeRateSatPerVb);
  return { totalSat: String(totalSat), feeSat: String(feeSat) };
}

export async function prepareSend(request: SendRequest): Promise<SendPlanPreview> {
  const session = requireSession();
  const toAddress = request.toAddress.trim();
  // A payment is made on the wallet's own network, whatever the settings say.
  const check = validateAddress(toAddress, session.network);
  if (!check.ok) throw new Error(check.reason);
  assertRecordsUsable(session);
  const feeRateSatPerVb = await chooseRate(request);
  if (!isOpen(session)) throw new Error("No Bitcoin wallet is open");

  const payScript = Buffer.from(addressToScript(toAddress, session.network)).toString("hex");
  assertNoObstacle(session, { payScript });
  // Without this the user would read that there are no coins.
  if (!session.everSynced) throw new Error(STILL_READING);
  const plan = planPayment(session, { ...request, toAddress, feeRateSatPerVb });
  assertPlanFeeAllowed(plan);
  assertNoObstacle(session, { payScript, inputs: plan.inputs });

  return {
    planId: session.plans.hold({ plan, payScript }),
    amountSat: String(plan.amountSat),
    feeSat: String(plan.feeSat),
    changeSat: String(plan.changeSat),
    totalInputSat: String(plan.totalInputSat),
    vsize: plan.vsize,
    feeRateSatPerVb,
    inputCount: plan.inputs.length,
    sweep: plan.sweep,
    toAddress,
    feeWarnings: feeWarnings(plan),
  };
}

async function chooseRate({ feeRateSatPerVb, tier }: SendRequest): Promise<number> {
  const own = Number(feeRateSatPerVb);
  if (Number.isFinite(own) && own > 0) return own;
  const tiers = await estimateFeeTiers();
  return Object.hasOwn(tiers, tier ?? "") ? tiers[tier as FeeTier] : tiers.normal;
}

function planPayment(
  session: BitcoinSession,
  request: SendRequest & { feeRateSatPerVb: number },
): TxPlan {
  const { toAddress, amountSat, feeRateSatPerVb, sweep = false } = request;
  const { utxos, pending, network } = session;
  const planFrom = (coins: readonly CoinEntry[], mustInclude: readonly CoinEntry[]) =>
    planTransaction({
      utxos: coins,
      targetAddress: toAddress,
      amountSat: sweep ? 0n : toSats(amountSat),
      feeRateSatPerVb,
      changeAddress: nextAddress(session, 1).address,
      networkName: network,
      sweep,
      mustInclude,
    });

  const spendable = spendableUtxos(utxos, pending);
  try {
    return planFrom(spendable, requiredCoins(spendable, pending));
  } catch (error) {
    const isShort = error instanceof TxPlanError && error.code === "insufficient-funds";
    if (!isShort || spendable.length === utxos.length) throw error;
    let withHeldCoins: TxPlan;
    try {
      withHeldCoins = planFrom(utxos, []);
    } catch {
      throw error;
    }
    // The money is there, and an earlier payment holds it.
    const holders = recordsHolding(withHeldCoins.inputs, pending);
    const records = holders.length > 0 ? holders : pending.filter(isLive);
    throw new Error(obstacleMessage(session, { kind: "coins-held", records }), { cause: error });
  }
}
