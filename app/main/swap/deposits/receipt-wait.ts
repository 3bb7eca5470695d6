// Waits until a deposit is mined. A user who is told that it failed may deposit a second time, so a single host's word
// isn't enough to call it failed, and neither is a missing transaction: the wallet may have sent the same deposit again
// with a higher fee.
import { setTimeout as delay } from "node:timers/promises";
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { askHosts, type Endpoints } from "../../ethereum-rpc/quorum.js";
import { asRecord } from "../read-values.js";
import { DepositError, givenUp, timedOut } from "./deposit-error.js";
import { findFate, findNonce, type RequestedTransaction } from "./replacements.js";
import type { BridgeSigner } from "./signer.js";

const SUCCEEDED = "succeeded";
/** How often a second host is looked for that also reports a failure. The others may be a block behind. */
const MAX_DOUBTS = 5;

export interface ReceiptWait {
  manager: Endpoints;
  transaction: RequestedTransaction;
  signer: Pick<BridgeSigner, "givenUp">;
  /** Called once the network shows the transaction's nonce. */
  noteNonce?: (nonce: number) => void;
  pollMs?: number;
  receiptTimeoutMs?: number;
}

/**
 * Resolves once the deposit was mined and succeeded. Also resolves if an outside wallet has replaced it, since only the
 * bridge can tell whether it got the replacement. Every error is a `DepositError`.
 */
export async function waitForReceipt({
  manager,
  transaction,
  signer,
  noteNonce,
  pollMs = 4_000,
  receiptTimeoutMs = 15 * 60_000,
}: ReceiptWait): Promise<void> {
  const { hash } = transaction;
  const deadline = performance.now() + receiptTimeoutMs;
  let doubts = 0;
  let nonce: number | undefined;
  while (doubts < MAX_DOUBTS) {
    const outcome = await readOutcome(manager.request, hash).catch(() => null);
    if (outcome === SUCCEEDED) return;
    if (outcome) {
      if (await isFailureAgreed(manager, hash)) throw reverted();
      doubts += 1;
    } else {
      if (noteNonce && nonce === undefined) {
        nonce = await findNonce(manager, transaction);
        if (nonce !== undefined) noteNonce(nonce);
      }
      const fate = signer.givenUp?.(hash);
      if (fate) throw givenUp("deposit", fate);
      const isReplaced =
        !signer.givenUp &&
        (await findFate(manager.request, transaction).catch(() => null)) === "replaced";
      if (isReplaced) return;
      if (performance.now() > deadline) throw timedOut();
    }
    await delay(pollMs);
  }
  throw doubtful();
}

/** Checks a deposit that is no longer waited for. Null unless it has certainly failed. */
export async function findDepositRevert(
  manager: Endpoints,
  hash: string,
): Promise<DepositError | null> {
  return (await isFailureAgreed(manager, hash)) ? reverted() : null;
}

/** Every host that has the transaction must report that it failed in the same block, and there must be two. */
async function isFailureAgreed(manager: Endpoints, hash: string): Promise<boolean> {
  const ask = (request: RpcRequest) => readOutcome(request, hash);
  const outcomes = await askHosts(manager, ask, { waitsForAll: true }).then(
    ({ answers }) => answers,
    () => [],
  );
  const [first, ...others] = outcomes;
  return first !== SUCCEEDED && others.length > 0 && others.every((other) => other === first);
}

/**
 * Returns `SUCCEEDED`, or the hash of the block in which the transaction failed. Throws while no block has it.
 * Receipts from before Ethereum had the status field don't count as failed.
 */
async function readOutcome(request: RpcRequest, hash: string): Promise<string> {
  const receipt = asRecord(await request("eth_getTransactionReceipt", [hash]));
  if (!receipt.blockNumber) throw new Error("The transaction isn't in a block yet");
  return receipt.status === "0x0" ? String(receipt.blockHash).toLowerCase() : SUCCEEDED;
}

function reverted(): DepositError {
  return new DepositError(
    "TX_REVERTED",
    "The deposit was included in a block and failed there. Nothing was deposited, and its network fee was charged.",
  );
}

function doubtful(): DepositError {
  return new DepositError(
    "TX_UNCONFIRMED",
    "An Ethereum node reports that the deposit failed, but the wallet's own endpoints do not show that, so its result is not known yet. Do not deposit again until your history shows it.",
  );
}
