// Waits until a transaction of a deposit is mined. A user who is told that it failed may deposit a second time,
// so a single node's word isn't enough to call a deposit failed.
import { setTimeout as delay } from "node:timers/promises";
import { isRecord } from "../read-values.js";
import { DepositError } from "./deposit-error.js";
import {
  gatherAnswers,
  type HostAnswer,
  type NodeAnswer,
  type OwnEndpoints,
  type ReadNode,
} from "./read-node.js";
import type { GivenUpFate } from "./signer.js";

const RECEIPT = "eth_getTransactionReceipt";
const DOUBT_TIMEOUT_MS = 10_000;
/** How often the wallet's own endpoints are asked about a failure. They may be a block behind. */
const MAX_DOUBTS = 5;

export interface ReceiptWaitOptions {
  timeoutMs?: number;
  intervalMs?: number;
  shouldAbort?: () => boolean;
  givenUp?: (hash: string) => GivenUpFate | null;
  what?: "approval" | "deposit" | "transaction";
}

/** Resolves once the transaction was mined and succeeded. Every error is a `DepositError`. */
export type WaitForReceipt = (hash: string, options?: ReceiptWaitOptions) => Promise<void>;

type Receipt = Record<string, unknown>;
type Node = Pick<ReadNode, "getUrl" | "ethRpc">;

export function createReceiptWait(node: Node, ownEndpoints: () => OwnEndpoints): WaitForReceipt {
  return async function waitForReceipt(hash, options = {}) {
    const { timeoutMs = 15 * 60_000, intervalMs = 4_000, what = "transaction" } = options;
    const deadline = performance.now() + timeoutMs;
    let doubts = 0;
    while (doubts < MAX_DOUBTS) {
      if (options.shouldAbort?.()) throw cancelled();
      const own = ownEndpoints();
      const { receipt, fromReadNode } = await readReceipt(node, own, hash);
      if (isMined(receipt)) {
        if (!hasFailed(receipt)) return;
        const isCertain =
          what !== "deposit" || (await isFailureAgreed(fromReadNode, own, hash, receipt));
        if (isCertain) throw reverted(what);
        doubts += 1;
      } else {
        const fate = options.givenUp?.(hash);
        if (fate) throw bridgeStepGivenUp(what, fate);
        if (performance.now() > deadline) throw timedOut();
      }
      await delay(intervalMs);
    }
    throw doubtful();
  };
}

/** Checks a deposit that is no longer waited for. Null unless it has certainly failed. */
export async function findDepositRevert(
  node: Node,
  own: OwnEndpoints,
  hash: string,
): Promise<DepositError | null> {
  const { receipt, fromReadNode } = await readReceipt(node, own, hash);
  if (!isMined(receipt) || !hasFailed(receipt)) return null;
  return (await isFailureAgreed(fromReadNode, own, hash, receipt)) ? reverted("deposit") : null;
}

export function cancelled(): DepositError {
  return new DepositError("CANCELLED", "The deposit was cancelled.");
}

/** The wallet's own endpoints are only asked if the read node can't answer. */
async function readReceipt(node: Node, own: OwnEndpoints, hash: string) {
  const fromReadNode: NodeAnswer = { url: node.getUrl(), answer: node.ethRpc(RECEIPT, [hash]) };
  const receipt = await fromReadNode.answer
    .catch(() => own.request(RECEIPT, [hash]))
    .catch(() => null);
  return { receipt, fromReadNode };
}

/**
 * Every node that has the transaction must report that it failed, in the same block, and two hosts must have
 * it. Hosts are counted because the bridge's node can also be one of the wallet's own endpoints.
 */
async function isFailureAgreed(
  fromReadNode: NodeAnswer,
  own: OwnEndpoints,
  hash: string,
  receipt: Receipt,
): Promise<boolean> {
  const answers = await gatherAnswers(fromReadNode, own, RECEIPT, [hash], DOUBT_TIMEOUT_MS);
  const mined = answers.filter(({ answer }) => isMined(answer));
  const isSameFailure = ({ answer }: HostAnswer) =>
    isMined(answer) && hasFailed(answer) && isSameBlock(answer, receipt);
  return mined.every(isSameFailure) && new Set(mined.map(({ host }) => host)).size > 1;
}

function isMined(receipt: unknown): receipt is Receipt {
  return isRecord(receipt) && !Number.isNaN(readQuantity(receipt.blockNumber));
}

/** Receipts from before Ethereum had the status field don't count as failed. */
function hasFailed({ status }: Receipt): boolean {
  return readQuantity(status) === 0;
}

function isSameBlock(one: Receipt, other: Receipt): boolean {
  const hashes = [one.blockHash, other.blockHash].filter((hash) => typeof hash === "string");
  const [first, second = first] = hashes.map((hash) => hash.toLowerCase());
  return readQuantity(one.blockNumber) === readQuantity(other.blockNumber) && first === second;
}

/** NaN, which equals nothing, if the value can't be read. */
function readQuantity(value: unknown): number {
  return typeof value === "number" || (typeof value === "string" && value) ? Number(value) : NaN;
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

function bridgeStepGivenUp(what: string, fate: GivenUpFate): DepositError {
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
