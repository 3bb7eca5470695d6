// Waits until a transaction of a deposit is mined. A user who is told that it failed may deposit a second time,
// so a single host's word isn't enough to call a deposit failed.
import { setTimeout as delay } from "node:timers/promises";
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { askHosts, type Endpoints } from "../../ethereum-rpc/quorum.js";
import { asRecord } from "../read-values.js";
import { DepositError } from "./deposit-error.js";
import type { BridgeSigner, MissingReceipt } from "./signer.js";

const SUCCEEDED = "succeeded";
/** How often a second host is looked for that also reports a failure. The others may be a block behind. */
const MAX_DOUBTS = 5;

export interface ReceiptWait {
  manager: Endpoints;
  hash: string;
  what: "approval" | "deposit";
  signer: Pick<BridgeSigner, "givenUp">;
  /** Whether the user has cancelled, which only ends the wait for an approval. */
  shouldAbort?: () => boolean;
  pollMs?: number;
  receiptTimeoutMs?: number;
}

/** Resolves once the transaction was mined and succeeded. Every error is a `DepositError`. */
export async function waitForReceipt({
  manager,
  hash,
  what,
  signer,
  shouldAbort,
  pollMs = 4_000,
  receiptTimeoutMs = 15 * 60_000,
}: ReceiptWait): Promise<void> {
  const deadline = performance.now() + receiptTimeoutMs;
  let doubts = 0;
  while (doubts < MAX_DOUBTS) {
    if (what === "approval" && shouldAbort?.()) throw cancelled();
    const outcome = await readOutcome(manager.request, hash).catch(() => null);
    if (outcome === SUCCEEDED) return;
    if (outcome) {
      if (what !== "deposit" || (await isFailureAgreed(manager, hash))) throw reverted(what);
      doubts += 1;
    } else {
      const fate = signer.givenUp?.(hash);
      if (fate) throw bridgeStepGivenUp(what, fate);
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
  return (await isFailureAgreed(manager, hash)) ? reverted("deposit") : null;
}

export function cancelled(): DepositError {
  return new DepositError("CANCELLED", "The deposit was cancelled.");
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

function reverted(what: string): DepositError {
  const message =
    what === "deposit"
      ? "The deposit was included in a block and failed there. Nothing was deposited, and its network fee was charged."
      : "The transaction was rejected on Ethereum. Nothing was deposited.";
  return new DepositError("TX_REVERTED", message);
}

function timedOut(): DepositError {
  return new DepositError(
    "TX_TIMEOUT",
    "Timed out waiting for the transaction to confirm. Check your wallet before retrying.",
  );
}

function doubtful(): DepositError {
  return new DepositError(
    "TX_UNCONFIRMED",
    "An Ethereum node reports that the deposit failed, but the wallet's own endpoints do not show that, so its result is not known yet. Do not deposit again until your history shows it.",
  );
}

function bridgeStepGivenUp(what: string, fate: MissingReceipt): DepositError {
  if (fate.status === "replaced") {
    const other =
      fate.by === "stopped"
        ? "another transaction from this account, which the wallet had stopped sending, went through after all and took its place"
        : "another transaction from this account took its place";
    const message = `The ${what} was not made: ${other}. Nothing was deposited.`;
    return new DepositError("TX_REPLACED", message);
  }
  if (fate.status === "unsent") {
    const reason = fate.reason
      ? `an Ethereum node refused it (${fate.reason})`
      : "no Ethereum endpoint has it";
    const message = `The ${what} was not sent: ${reason}. Nothing was deposited.`;
    return new DepositError("TX_NOT_SENT", message);
  }
  const message =
    what === "deposit"
      ? "The wallet could not confirm that the deposit reached the network, and has stopped sending it. It may still go through: check your history before you deposit again."
      : `The wallet could not confirm that the ${what} reached the network, and has stopped sending it. Nothing was deposited.`;
  return new DepositError("TX_UNCONFIRMED", message);
}
