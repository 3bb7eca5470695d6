// The reasons for refusing a payment before it is sent, as codes that the engine can tell apart.
import type { Outpoint } from "../model.js";

export type TxPlanErrorCode =
  | "insufficient-funds"
  | "bad-amount"
  | "dust-output"
  | "bad-change"
  | "bad-address"
  | "bad-input"
  | "bad-fee-rate"
  | "too-large"
  | "bad-tx"
  | "fee-mismatch";

/** The coin that an error is about, and the amounts behind it. */
interface TxPlanErrorDetails extends Partial<Outpoint> {
  availableSat?: bigint;
  neededSat?: bigint;
  feeSat?: bigint;
  actualSat?: bigint;
  plannedFeeSat?: bigint;
  actualFeeSat?: bigint;
}

export class TxPlanError extends Error {
  override readonly name = "TxPlanError";

  constructor(
    readonly code: TxPlanErrorCode,
    message: string,
    details: TxPlanErrorDetails = {},
  ) {
    super(message);
    Object.assign(this, details);
  }
}
