// Chooses the coins of a payment and works out its fee and change. The same coins always give the same plan.
import type { AddressType, BitcoinNetwork } from "../../../bridge/records/bitcoin.js";
import type { CoinEntry, PlannedOutput, TxPlan } from "../model.js";
import { isConfirmedCoin } from "./coin.js";
import { TxPlanError } from "./error.js";
import { feeForVsize } from "./fee.js";
import {
  DUST_THRESHOLD,
  estimateVsize,
  inputTypeForPurpose,
  outputTypeForAddress,
} from "./sizes.js";

/** Virtual bytes: nodes don't relay larger transactions. */
const MAX_VSIZE = 100_000;

interface PlanRequest {
  /** The coins that may be spent. */
  utxos: readonly CoinEntry[];
  targetAddress: string;
  /** Ignored for a sweep. */
  amountSat: bigint;
  feeRateSatPerVb: number;
  /** Not needed for a sweep. */
  changeAddress?: string;
  networkName: BitcoinNetwork;
  /** Sends everything, and the fee comes out of it. */
  sweep?: boolean;
  /** Entries of `utxos` that are spent whatever the amount. */
  mustInclude?: readonly CoinEntry[];
}

export function planTransaction(request: PlanRequest): TxPlan {
  const { utxos, targetAddress, networkName, sweep = false } = request;
  if (!utxos.length) {
    throw new TxPlanError("insufficient-funds", "No spendable coins", { availableSat: 0n });
  }
  const payeeType = outputTypeForAddress(targetAddress, networkName);
  const plan = sweep ? planSweep(request, payeeType) : planPayment(request, payeeType);
  if (plan.vsize > MAX_VSIZE) {
    throw new TxPlanError(
      "too-large",
      `This payment would spend ${plan.inputs.length} coins, more than fit into one transaction. Send a smaller amount.`,
    );
  }
  return plan;
}

function planSweep({ utxos, targetAddress, feeRateSatPerVb }: PlanRequest, payeeType: AddressType) {
  const vsize = vsizeFor(utxos, [payeeType]);
  const feeSat = feeForVsize(vsize, feeRateSatPerVb);
  const totalInputSat = sumOf(utxos);
  const amountSat = totalInputSat - feeSat;
  if (amountSat < DUST_THRESHOLD[payeeType]) {
    throw new TxPlanError("insufficient-funds", "Balance is too small to sweep after fees", {
      availableSat: totalInputSat,
      feeSat,
    });
  }
  return {
    inputs: [...utxos],
    outputs: [{ address: targetAddress, valueSat: amountSat, isChange: false }],
    feeSat,
    changeSat: 0n,
    vsize,
    totalInputSat,
    amountSat,
    sweep: true,
  };
}

function planPayment(request: PlanRequest, payeeType: AddressType): TxPlan {
  const { utxos, amountSat, feeRateSatPerVb, changeAddress, networkName } = request;
  if (amountSat <= 0n) {
    throw new TxPlanError("bad-amount", "Amount must be a positive whole number of satoshis");
  }
  const dustLimit = DUST_THRESHOLD[payeeType];
  if (amountSat < dustLimit) {
    throw new TxPlanError("dust-output", `Amount is below the dust threshold (${dustLimit} sat)`);
  }
  if (!changeAddress) throw new TxPlanError("bad-change", "A change address is required");
  const changeType = outputTypeForAddress(changeAddress, networkName);
  const required = requiredAmong(utxos, request.mustInclude ?? []);

  const payee: PlannedOutput = {
    address: request.targetAddress,
    valueSat: amountSat,
    isChange: false,
  };
  const inputs: CoinEntry[] = [];
  let totalInputSat = 0n;
  for (const coin of trialOrder(utxos, required)) {
    inputs.push(coin);
    totalInputSat += coin.valueSat;
    if (inputs.length < required.length) continue;
    const paid = { inputs, totalInputSat, amountSat, sweep: false };

    const vsizeWithChange = vsizeFor(inputs, [payeeType, changeType]);
    const feeWithChange = feeForVsize(vsizeWithChange, feeRateSatPerVb);
    const changeSat = totalInputSat - amountSat - feeWithChange;
    if (changeSat >= DUST_THRESHOLD[changeType]) {
      const change = { address: changeAddress, valueSat: changeSat, isChange: true };
      return {
        ...paid,
        outputs: [payee, change],
        feeSat: feeWithChange,
        changeSat,
        vsize: vsizeWithChange,
      };
    }

    const vsize = vsizeFor(inputs, [payeeType]);
    // What is too small to come back as change is paid as fee.
    const feeSat = totalInputSat - amountSat;
    if (feeSat >= feeForVsize(vsize, feeRateSatPerVb)) {
      return { ...paid, outputs: [payee], feeSat, changeSat: 0n, vsize };
    }
  }
  throw new TxPlanError(
    "insufficient-funds",
    "Not enough funds to cover the amount plus network fee",
    { availableSat: totalInputSat, neededSat: amountSat },
  );
}

function requiredAmong(utxos: readonly CoinEntry[], mustInclude: readonly CoinEntry[]) {
  const wanted = new Set(mustInclude);
  const required = utxos.filter((coin) => wanted.has(coin));
  if (required.length !== wanted.size) {
    throw new TxPlanError(
      "bad-input",
      "A coin that has to be spent is not among the wallet's coins",
    );
  }
  return required;
}

/**
 * Confirmed coins come before the others: the sender of an unconfirmed one can still replace its transaction,
 * and every payment built on it would fall with it.
 */
function trialOrder(utxos: readonly CoinEntry[], required: readonly CoinEntry[]): CoinEntry[] {
  const taken = new Set(required);
  const others = utxos
    .filter((coin) => !taken.has(coin))
    .sort((a, b) => Number(b.valueSat - a.valueSat));
  return [
    ...required,
    ...others.filter(isConfirmedCoin),
    ...others.filter((coin) => !isConfirmedCoin(coin)),
  ];
}

/** What sending all of these coins costs, to the largest kind of output. */
export function estimateSweep(
  coins: readonly CoinEntry[],
  feeRateSatPerVb: number,
): { totalSat: bigint; feeSat: bigint } {
  return {
    totalSat: sumOf(coins),
    feeSat: feeForVsize(vsizeFor(coins, ["tr"]), feeRateSatPerVb),
  };
}

function vsizeFor(coins: readonly CoinEntry[], outputTypes: readonly AddressType[]): number {
  return estimateVsize(
    coins.map(({ purpose }) => inputTypeForPurpose(purpose)),
    outputTypes,
  );
}

function sumOf(coins: readonly CoinEntry[]): bigint {
  return coins.reduce((sum, { valueSat }) => sum + valueSat, 0n);
}
