// Plans a payment and keeps the plan, so that exactly what the user reviewed is signed.
import type { FeeTier, SendPlanPreview, SendRequest } from "../../../contract/records/bitcoin.js";
import { toSats } from "../amounts.js";
import { assertPlanFeeAllowed, feeWarnings } from "../fee-policy.js";
import { addressToScript, validateAddress } from "../keys.js";
import type { CoinEntry, TxPlan } from "../model.js";
import { recordsHolding, spendableUtxos } from "../pending/coins.js";
import { waitingPayments } from "../pending/history.js";
import { canGiveUp } from "../pending/standing.js";
import { TxPlanError } from "../tx/error.js";
import { estimateSweep as estimateSweepOf, planTransaction } from "../tx/plan.js";
import { estimateFeeTiers } from "./fee-tiers.js";
import { nextChangeAddress } from "./keys.js";
import { assertNoObstacle, NOT_CONNECTED, obstacleMessage, STILL_READING } from "./obstacles.js";
import { assertRecordsUsable } from "./records.js";
import { areConfirmed } from "./refresh.js";
import { type BitcoinSession, hasReached, isOpen, requireSession } from "./session.js";
import {
  allCoins,
  coinsForPayment,
  coinsForSweep,
  matureCoins,
  MAX_CHAIN_LENGTH,
} from "./spendable.js";

/**
 * For a sweep that fails although the coins open to an ordinary payment would cover it.
 */
const STILL_PENDING =
  "Max leaves out what you receive until it is confirmed, and the rest doesn't cover the network fee. Wait until then, or type an amount.";
/**
 * At about ten minutes a block, 100 blocks take 1,000 minutes, or nearly 17 hours.
 */
const REWARD_TOO_NEW =
  "This payment needs a block reward that is too new to be spent. Try again once the reward's block has 100 confirmations, about 17 hours after it was found.";
const CHAIN_TOO_LONG = `This payment needs the change of ${MAX_CHAIN_LENGTH} payments in a row that no block has confirmed yet, and the network allows no more. Try again after the next block.`;

/** What sending everything would spend now, and what it would cost. Makes no request and holds no plan. */
export function estimateSweep({ feeRateSatPerVb }: { feeRateSatPerVb: number }): {
  totalSat: string;
  feeSat: string;
} {
  // Takes its coins from the same function as planPayment does for a sweep, so the estimate and
  // the later plan follow the same choice.
  const { utxos, mustInclude } = coinsForSweep(requireSession());
  const { totalSat, feeSat } = estimateSweepOf(utxos, feeRateSatPerVb, mustInclude);
  return { totalSat: String(totalSat), feeSat: String(feeSat) };
}

/**
 * Checks the address and the records before it waits for the network. The session is captured once
 * at the start, so after each wait that matters the code asks whether it is still the open one.
 */
export async function prepareSend(request: SendRequest): Promise<SendPlanPreview> {
  const session = requireSession();
  const toAddress = request.toAddress.trim();
  // A payment is made on the wallet's own network, whatever the settings say.
  const check = validateAddress(toAddress, session.network);
  if (!check.ok) throw new Error(check.reason);
  assertRecordsUsable(session);
  await session.manager.connectNow();
  const feeRateSatPerVb = await chooseRate(request);
  // Connecting and fetching fee rates can take a while, and the wallet may have been closed
  // meanwhile.
  if (!isOpen(session)) throw new Error("No Bitcoin wallet is open");

  // Payments are matched by script rather than by address text, because a bech32 address may be
  // written in capitals or in small letters and still mean the same recipient.
  const payScript = Buffer.from(addressToScript(toAddress, session.network)).toString("hex");
  assertNoObstacle(session, { payScript });
  // Otherwise the user would read that there are no coins.
  if (!hasReached(session, "from-file")) throw stillReading(session);
  const plan = planPayment(session, { ...request, toAddress, feeRateSatPerVb });
  // Comes before confirmCoins, so a plan with a forbidden fee costs no request to a server.
  assertPlanFeeAllowed(plan);
  await confirmCoins(session, plan);
  // The coins and the pending payments may have changed while confirmCoins waited, and only now
  // are the inputs known, so obstacles that depend on the choice of coins show up here.
  assertNoObstacle(session, { payScript, inputs: plan.inputs });

  // The plan itself stays in the session under this id, and the caller gets just a description of
  // it. Amounts are turned from bigint into strings.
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
    waitingSat: waitingPayments(payScript, session.history, session.txCache).map(String),
  };
}

/** A slow server takes long to confirm hundreds of coins, but a payment needs only a few of them. */
async function confirmCoins(session: BitcoinSession, { inputs }: TxPlan): Promise<void> {
  if (hasReached(session, "coins-confirmed")) return;
  // Without a connection this is false at once and no request is made. Otherwise the server is
  // asked about the plan's inputs alone.
  const isConfirmed = session.manager.connected && (await areConfirmed(session, inputs));
  // Tested before the result, or closing the wallet would be reported as a connection problem.
  if (!isOpen(session)) throw new Error("No Bitcoin wallet is open");
  if (!isConfirmed) throw stillReading(session);
}

function stillReading({ manager }: BitcoinSession): Error {
  return new Error(manager.connected ? STILL_READING : NOT_CONNECTED);
}

async function chooseRate({ feeRateSatPerVb, tier }: SendRequest): Promise<number> {
  // A missing rate becomes NaN, and null or an empty text becomes 0. These fall through to the
  // tier, as do negative and infinite rates, while "12.5" is used as 12.5.
  const own = Number(feeRateSatPerVb);
  if (Number.isFinite(own) && own > 0) return own;
  const tiers = await estimateFeeTiers();
  // An own-property check, so a missing tier or an inherited name such as "toString" gives the
  // normal rate instead of a value that isn't a rate.
  return Object.hasOwn(tiers, tier ?? "") ? tiers[tier as FeeTier] : tiers.normal;
}

function planPayment(
  session: BitcoinSession,
  request: SendRequest & { feeRateSatPerVb: number },
): TxPlan {
  const { toAddress, amountSat, feeRateSatPerVb, sweep = false } = request;
  // Shared by the real plan and by the trial plans after a failure, so an explanation concerns the
  // very same payment with other coins. A sweep ignores the requested amount, which therefore
  // isn't parsed.
  const fixed = {
    targetAddress: toAddress,
    amountSat: sweep ? 0n : toSats(amountSat),
    feeRateSatPerVb,
    changeAddress: nextChangeAddress(session),
    networkName: session.network,
    sweep,
  };
  try {
    const coins = sweep ? coinsForSweep(session) : coinsForPayment(session);
    return planTransaction({ ...fixed, ...coins });
  } catch (error) {
    // Other errors have nothing to do with which coins are available, so they pass through
    // unchanged.
    if (!(error instanceof TxPlanError) || error.code !== "insufficient-funds") throw error;
    const planFrom = (utxos: readonly CoinEntry[]) => planTransaction({ ...fixed, utxos });
    const reason = whyOutOfReach(session, planFrom, sweep);
    throw reason ? new Error(reason, { cause: error }) : error;
  }
}

/** Explains why money that the wallet has can't be spent now. Null if it has too little. */
function whyOutOfReach(
  session: BitcoinSession,
  planFrom: (utxos: readonly CoinEntry[]) => TxPlan,
  sweep: boolean,
): string | null {
  // A trial plan answers just whether these coins would be enough, so its error is dropped. The
  // caller still holds the original one.
  const tryFrom = (utxos: readonly CoinEntry[]) => {
    try {
      return planFrom(utxos);
    } catch {
      return null;
    }
  };
  if (sweep && tryFrom(coinsForPayment(session).utxos)) return STILL_PENDING;
  // A payment that can't be given up is expected to go through, so the coins that it spends are gone.
  const certain = session.pending.filter((record) => !canGiveUp(record, session.now()));
  // Coins held by payments that can be given up count as available here. Say a payment needs
  // 50,000 sats with its fee, 20,000 are free and 40,000 are held by such a payment: this trial
  // succeeds with 60,000, so the hold is the reason.
  const withHeldCoins = tryFrom(spendableUtxos(matureCoins(session), certain));
  if (!withHeldCoins) {
    // Adds the coins that can't be spent yet. If even these aren't enough, the result is null and
    // the original error stands.
    const tooEarly = tryFrom(spendableUtxos(allCoins(session), certain));
    return (
      tooEarly &&
      (tooEarly.inputs.some(({ isReward }) => isReward) ? REWARD_TOO_NEW : CHAIN_TOO_LONG)
    );
  }
  // Looks at the coins the trial chose, not at every held coin, so the message names just the
  // payments that are in the way. If none is, the original error is thrown.
  const records = recordsHolding(withHeldCoins.inputs, session.pending);
  return records.length > 0 ? obstacleMessage(session, { kind: "coins-held", records }) : null;
}
