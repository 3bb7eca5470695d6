// The checks of a deposit that need neither a server nor a wallet.
import type {
  BridgeDepositTarget,
  BridgeRefusal,
} from "../../../contract/records/bridge-deposit.js";
import { decodeZanoAddress } from "../../addresses/cn-address.js";
import { getConfig } from "../../config/config.js";
import { amountProblem } from "../deposits/amounts.js";
import { depositToken } from "../deposits/tokens.js";

export function refuse(error: string, code?: string): BridgeRefusal {
  return { ok: false, error, ...(code && { code }) };
}

export function refuseTarget({
  token,
  amount,
  zanoAddress,
}: BridgeDepositTarget): BridgeRefusal | null {
  if (!token || !amount || !zanoAddress) {
    return refuse("Missing token, amount or destination address for the deposit.");
  }
  if (decodeZanoAddress(zanoAddress)) return null;
  // The bridge would only notice once the deposit is paid.
  return refuse(
    "The payout address is not a valid Zano address. Check it and try again.",
    "BAD_ZANO_ADDRESS",
  );
}

/** A token that the bridge doesn't accept passes here, and is refused later. */
export function refuseAmount({ token, amount }: BridgeDepositTarget): BridgeRefusal | null {
  const known = depositToken(token);
  const problem = known && amountProblem(amount, known);
  return problem ? refuse(problem, "BAD_AMOUNT") : null;
}

export function refuseWhileOff(): BridgeRefusal | null {
  return getConfig().qusdBridgeDisabled
    ? refuse("Bridge deposits aren't enabled in this build.")
    : null;
}
