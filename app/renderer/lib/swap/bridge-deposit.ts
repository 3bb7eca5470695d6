// The page's side of a deposit to the stablecoin's bridge. The main process makes the deposit, whichever wallet
// signs it. The page has to decide correctly whether to keep the order.
import { isNothingDeposited } from "../../../contract/nothing-deposited.js";
import type {
  BridgeDepositAnswer,
  BridgeDepositFailure,
} from "../../../contract/records/bridge-deposit.js";
import { workUnattended } from "../page/unattended-work.js";

export type DepositMade = Extract<BridgeDepositAnswer, { ok: true }>["data"];

/** The main process has answered, so it is known whether the deposit was sent. */
export class BridgeDepositError extends Error {
  readonly code: string | undefined;
  readonly uuid: string | undefined;
  readonly depositTxHash: string | undefined;

  constructor({ error, code, uuid, depositTxHash }: BridgeDepositFailure) {
    super(error || "The deposit could not be completed.");
    this.code = code;
    this.uuid = uuid;
    this.depositTxHash = depositTxHash;
  }
}

/** Takes minutes, in which the page doesn't lock automatically. `ask` is the one request that makes the deposit. */
export async function makeBridgeDeposit(
  ask: () => Promise<BridgeDepositAnswer>,
): Promise<DepositMade> {
  const answer = await workUnattended(ask);
  if (answer.ok) return answer.data;
  throw new BridgeDepositError(answer);
}

/**
 * Whether the bridge may still be paid in spite of this error, so that the order has to be tracked. `uuid` is
 * the order's own, from the reported steps. It decides if no answer came.
 */
export function trackOrderAfterError(error: unknown, uuid: string | undefined): boolean {
  if (!(error instanceof BridgeDepositError)) return Boolean(uuid);
  return !isNothingDeposited(error);
}
