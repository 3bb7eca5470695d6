import type { BridgeDepositFailure } from "./records/bridge-deposit.js";

const CODES = new Set(["TX_NOT_SENT", "TX_REVERTED", "TX_REPLACED"]);

/** Whether it is certain that the bridge gets nothing, even if the wallet was asked for the deposit. */
export function isNothingDeposited({
  uuid,
  code = "",
}: Pick<BridgeDepositFailure, "uuid" | "code">): boolean {
  return !uuid || CODES.has(code);
}
