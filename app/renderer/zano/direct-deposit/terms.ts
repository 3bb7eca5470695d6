// What the partner says about an account: its addresses, and what a conversion costs. The account is either
// the main process's saved copy or the partner's own record, whose fields have had several names.
import { readDepositAddresses } from "../../../contract/deposit-addresses.js";
import { isRecord, readNumber } from "../../lib/swap/read-values.js";
import { DD_ASSETS, type DdAssetKey } from "./assets.js";

export type DepositAddresses = Record<DdAssetKey, string>;

/** In the units that the user sees. */
export interface DepositTerms {
  feePercent: number;
  /** The minimum fee of a conversion. */
  feeFloorUsd: number;
  /** Smaller deposits wait until they add up to this. */
  minSwapUsd: number;
}

/** Used where the partner hasn't said otherwise. */
const USUAL_TERMS: DepositTerms = { feePercent: 2.75, feeFloorUsd: 0.3, minSwapUsd: 5 };

/** The address is "" for a coin without one. */
export function extractAddresses(account: object): DepositAddresses {
  const { addresses } = account as { addresses?: unknown };
  const known = readDepositAddresses(addresses ?? account);
  const find = (key: string) =>
    [key, key.toLowerCase(), key.replace("_", "-"), key.replace("_", "")]
      .map((name) => known[name])
      .find((address) => address !== undefined) ?? "";
  return Object.fromEntries(DD_ASSETS.map(({ key }) => [key, find(key)])) as DepositAddresses;
}

/** Terms that the account doesn't mention stay as they were. */
export function extractTerms(account: object, before = USUAL_TERMS): DepositTerms {
  const { fee, fees, minSwapUsd, min_swap_usd } = account as Record<string, unknown>;
  const minimum = readNumber(minSwapUsd ?? min_swap_usd);
  return {
    ...before,
    ...readFee(fee ?? fees),
    ...(minimum > 0 && { minSwapUsd: minimum }),
  };
}

function readFee(fee: unknown): Pick<DepositTerms, "feePercent" | "feeFloorUsd"> | null {
  if (!isRecord(fee)) return null;
  const percent =
    readNumber(fee.base_percent ?? fee.basePercent) +
    readNumber(fee.markup_bps ?? fee.markupBps) / 100;
  const floor = readNumber(fee.floor_usd ?? fee.floorUsd);
  return {
    feePercent: percent > 0 ? percent : USUAL_TERMS.feePercent,
    feeFloorUsd: floor > 0 ? floor : USUAL_TERMS.feeFloorUsd,
  };
}
