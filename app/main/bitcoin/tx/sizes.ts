// How large a transaction will be, which decides its fee, and how small an output may be.
import type { AddressType, BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import { validateAddress } from "../keys.js";
import type { Purpose } from "../model.js";
import { TxPlanError } from "./error.js";

export type InputType = "wpkh" | "sh-wpkh" | "pkh";

/** How many inputs of each type a transaction has. */
export type InputCounts = Partial<Record<InputType, number>>;

const INPUT_TYPES: Readonly<Record<Purpose, InputType>> = { 84: "wpkh", 49: "sh-wpkh", 44: "pkh" };

/** In virtual bytes, with the longest signature and a compressed key. */
export const INPUT_VSIZE: Readonly<Record<InputType, number>> = {
  wpkh: 68,
  "sh-wpkh": 91,
  pkh: 148,
};

/** In virtual bytes. */
const OUTPUT_VSIZE: Readonly<Record<AddressType, number>> = {
  wpkh: 31,
  wsh: 43,
  sh: 32,
  pkh: 34,
  tr: 43,
};

/** In satoshis. Nodes don't relay smaller outputs. */
export const DUST_THRESHOLD: Readonly<Record<AddressType, bigint>> = {
  pkh: 546n,
  sh: 540n,
  wpkh: 294n,
  wsh: 330n,
  tr: 330n,
};

const VERSION_AND_LOCK_TIME_VSIZE = 8;
/** Two bytes that count a quarter each. */
const SEGWIT_MARKER_VSIZE = 0.5;

export function inputTypeForPurpose(purpose: Purpose): InputType {
  return INPUT_TYPES[purpose];
}

export function outputTypeForAddress(address: string, networkName: BitcoinNetwork): AddressType {
  const check = validateAddress(address, networkName);
  if (!check.ok) throw new TxPlanError("bad-address", check.reason);
  return check.type;
}

export function estimateVsize(
  { wpkh = 0, "sh-wpkh": nested = 0, pkh = 0 }: InputCounts,
  outputTypes: readonly AddressType[],
): number {
  let vsize =
    VERSION_AND_LOCK_TIME_VSIZE + countSize(wpkh + nested + pkh) + countSize(outputTypes.length);
  if (wpkh + nested > 0) vsize += SEGWIT_MARKER_VSIZE;
  vsize += wpkh * INPUT_VSIZE.wpkh + nested * INPUT_VSIZE["sh-wpkh"] + pkh * INPUT_VSIZE.pkh;
  for (const type of outputTypes) vsize += OUTPUT_VSIZE[type];
  return Math.ceil(vsize);
}

/** How many bytes it takes to say how many inputs or outputs follow. */
function countSize(count: number): number {
  if (count < 0xfd) return 1;
  return count <= 0xffff ? 3 : 5;
}
