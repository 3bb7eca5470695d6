// Chooses the coins of a payment and works out its fee and change. The same coins always give the same plan.
import type { AddressType, BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import type { CoinEntry, PlannedOutput, TxPlan } from "../model.js";
import { isConfirmedCoin } from "./coin.js";
import { TxPlanError } from "./error.js";
import { feeForVsize } from "./fee.js";
import {
  DUST_THRESHOLD,
  estimateVsize,
  INPUT_VSIZE,
  type InputCounts,
  inputTypeForPurpose,
  outputTypeForAddress,
} from "./sizes.js";

/** In virtual bytes. Nodes don't relay larger transactions. */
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
  /** Spends every coin that is worth its fee, as far as they fit. The fee comes out of the amount. */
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

function planSweep(request: PlanRequest, payeeType: AddressType): TxPlan {
  const { utxos, targetAddress, feeRateSatPerVb, mustInclude } = request;
  const inputs = sweptCoins(utxos, feeRateSatPerVb, mustInclude);
  const vsize = estimateVsize(countInputs(inputs), [payeeType]);
  const feeSat = feeForVsize(vsize, feeRateSatPerVb);
  const totalInputSat = sumOf(inputs);
  const amountSat = totalInputSat - feeSat;
  if (amountSat < DUST_THRESHOLD[payeeType]) {
    throw new TxPlanError("insufficient-funds", "Balance is too small to sweep after fees", {
      availableSat: totalInputSat,
      feeSat,
    });
  }
  return {
    inputs,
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
  const counts: InputCounts = {};
  let totalInputSat = 0n;
  for (const coin of trialOrder(utxos, required, feeRateSatPerVb)) {
    inputs.push(coin);
    countInput(counts, coin);
    totalInputSat += coin.valueSat;
    if (inputs.length < required.length || totalInputSat <= amountSat) continue;
    const paid = { inputs, totalInputSat, amountSat, sweep: false };

    const vsizeWithChange = estimateVsize(counts, [payeeType, changeType]);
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

    const vsize = estimateVsize(counts, [payeeType]);
    // What is too small to come back as change goes to the fee.
    const feeSat = totalInputSat - amountSat;
    if (feeSat >= feeForVsize(vsize, feeRateSatPerVb)) {
      return { ...paid, outputs: [payee], feeSat, changeSat: 0n, vsize };
    }
  }
  throw new TxPlanError(
    "insufficient-funds",
    "Not enough funds to cover the amount plus network fee",
    { availableSat: sumOf(utxos), neededSat: amountSat },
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
 * Confirmed coins come first. The sender of an unconfirmed one can still replace its transaction, and every
 * payment built on it would fail with it.
 */
function trialOrder(
  utxos: readonly CoinEntry[],
  required: readonly CoinEntry[],
  feeRateSatPerVb: number,
): CoinEntry[] {
  const taken = new Set(required);
  const isWorthSpending = worthAt(feeRateSatPerVb);
  // With tens of thousands of coins, comparing the coins themselves takes several times as long.
  const others = utxos
    .filter((coin) => !taken.has(coin) && isWorthSpending(coin))
    .map((coin) => ({ coin, valueSat: coin.valueSat, isConfirmed: isConfirmedCoin(coin) }))
    .sort((one, other) => {
      if (one.isConfirmed !== other.isConfirmed) return one.isConfirmed ? -1 : 1;
      if (one.valueSat === other.valueSat) return 0;
      return one.valueSat > other.valueSat ? -1 : 1;
    });
  return [...required, ...others.map(({ coin }) => coin)];
}

/** What a sweep of these coins spends, and what it costs with the largest kind of output. */
export function estimateSweep(
  coins: readonly CoinEntry[],
  feeRateSatPerVb: number,
  mustInclude?: readonly CoinEntry[],
): { totalSat: bigint; feeSat: bigint } {
  const inputs = sweptCoins(coins, feeRateSatPerVb, mustInclude);
  return {
    totalSat: sumOf(inputs),
    feeSat: feeForVsize(estimateVsize(countInputs(inputs), ["tr"]), feeRateSatPerVb),
  };
}

/** If the coins don't all fit into one transaction, a payment takes the same ones first. */
function sweptCoins(
  coins: readonly CoinEntry[],
  feeRateSatPerVb: number,
  mustInclude: readonly CoinEntry[] = [],
): CoinEntry[] {
  const required = new Set(mustInclude);
  const isWorthSpending = worthAt(feeRateSatPerVb);
  const worthy = coins.filter((coin) => required.has(coin) || isWorthSpending(coin));
  if (fitsWithChange(countInputs(worthy))) return worthy;
  const counts: InputCounts = {};
  const ordered = trialOrder(coins, mustInclude, feeRateSatPerVb);
  const end = ordered.findIndex((coin) => {
    countInput(counts, coin);
    return !fitsWithChange(counts);
  });
  return ordered.slice(0, end);
}

const fitsWithChange = (counts: InputCounts) => estimateVsize(counts, ["tr", "tr"]) <= MAX_VSIZE;

/** Returns a test for coins that are worth more than their input adds to the fee. */
function worthAt(feeRateSatPerVb: number): (coin: CoinEntry) => boolean {
  const costs = {
    wpkh: feeForVsize(INPUT_VSIZE.wpkh, feeRateSatPerVb),
    "sh-wpkh": feeForVsize(INPUT_VSIZE["sh-wpkh"], feeRateSatPerVb),
    pkh: feeForVsize(INPUT_VSIZE.pkh, feeRateSatPerVb),
  };
  return ({ purpose, valueSat }) => valueSat > costs[inputTypeForPurpose(purpose)];
}

function countInput(counts: InputCounts, { purpose }: CoinEntry): void {
  const type = inputTypeForPurpose(purpose);
  counts[type] = (counts[type] ?? 0) + 1;
}

function countInputs(coins: readonly CoinEntry[]): InputCounts {
  const counts: InputCounts = {};
  for (const coin of coins) countInput(counts, coin);
  return counts;
}

export function sumOf(coins: readonly CoinEntry[]): bigint {
  return coins.reduce((sum, { valueSat }) => sum + valueSat, 0n);
}
