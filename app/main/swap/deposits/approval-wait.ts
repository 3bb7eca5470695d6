// Waits until the bridge's router may take a deposit's tokens. A wallet can replace an approval by one with a higher
// fee, another amount or nothing in it, so the allowance counts, not the transaction that was requested.
import { setTimeout as delay } from "node:timers/promises";
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { askHosts, type Endpoints } from "../../ethereum-rpc/quorum.js";
import { fromUnits } from "./amounts.js";
import { readAllowance } from "./approvals.js";
import { cancelled, DepositError, givenUp, timedOut } from "./deposit-error.js";
import type { PreparedDeposit } from "./prepare-deposit.js";
import { findFate, type RequestedTransaction } from "./replacements.js";
import type { BridgeSigner } from "./signer.js";

export interface ApprovalWait {
  prepared: PreparedDeposit;
  /** The allowance that was requested, in the token's smallest unit. 0 for a reset. */
  amount: bigint;
  transaction: RequestedTransaction;
  manager: Endpoints;
  signer: Pick<BridgeSigner, "givenUp">;
  /** Whether the user has cancelled. */
  shouldAbort?: () => boolean;
  pollMs?: number;
  receiptTimeoutMs?: number;
}

const OPEN = "open";
const REACHED = "reached";
/** How often in a row the allowance must be wrong. The nodes behind one address can be a block apart. */
const MAX_DOUBTS = 5;

/** Every error is a `DepositError`. */
export async function waitForApproval(wait: ApprovalWait): Promise<void> {
  const { manager, signer, transaction, shouldAbort, pollMs = 4_000 } = wait;
  const deadline = performance.now() + (wait.receiptTimeoutMs ?? 15 * 60_000);
  for (let doubts = 0; ; await delay(pollMs)) {
    if (shouldAbort?.()) throw cancelled();
    const outcome = await readOutcome(manager, (request) => readState(request, wait));
    if (outcome === REACHED) return;
    if (outcome === OPEN) {
      doubts = 0;
      const fate = signer.givenUp?.(transaction.hash);
      if (fate) throw givenUp("approval", fate);
      if (performance.now() > deadline) throw timedOut();
    } else if (++doubts === MAX_DOUBTS) {
      throw wrongAllowance(BigInt(outcome), wait);
    }
  }
}

/** What two hosts agree on. Otherwise the best news, since the other host may be a block behind. */
async function readOutcome(
  manager: Endpoints,
  ask: (request: RpcRequest) => Promise<string>,
): Promise<string> {
  const told = await askHosts(manager, ask).catch(() => null);
  if (!told) return OPEN;
  const { agreed, answers } = told;
  return agreed ?? [REACHED, OPEN].find((news) => answers.includes(news)) ?? answers[0]!;
}

/** Returns the allowance if it isn't the requested one, although a block has the approval or its replacement. */
async function readState(
  request: RpcRequest,
  { prepared, amount, transaction }: ApprovalWait,
): Promise<string> {
  const allowance = await readAllowance(request, prepared);
  if (amount === 0n ? allowance === 0n : allowance >= amount) return REACHED;
  return (await findFate(request, transaction)) === "pending" ? OPEN : String(allowance);
}

function wrongAllowance(allowance: bigint, { prepared, amount }: ApprovalWait): DepositError {
  const { token, amountUnits } = prepared;
  const { symbol, decimals } = token;
  const wanted = `${fromUnits(amountUnits, decimals)} ${symbol}`;
  const approved =
    allowance === 0n
      ? `didn't approve the ${wanted}`
      : `approved only ${fromUnits(allowance, decimals)} of ${wanted}`;
  const message =
    amount === 0n
      ? `Your wallet didn't reset its ${symbol} allowance. Start again and confirm the reset.`
      : `Your wallet ${approved}. Start again and approve the whole amount.`;
  return new DepositError("ALLOWANCE_TOO_LOW", message);
}
