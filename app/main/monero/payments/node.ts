// Asks the node itself about a payment. The wallet program reports the same error for a node that refuses and
// for one whose reply was lost.
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { getLiveProgram } from "../running-program.js";

const NODE_TIMEOUT_MS = 15_000;
/** Enough for the largest transaction, as text. */
const MAX_ANSWER_BYTES = 5_000_000;

/** Sends the transaction to the node, and returns whether the node has it now. Throws if the node doesn't say. */
export async function offerToNode(transaction: string): Promise<boolean> {
  const answer = await askNode("/sendrawtransaction", { tx_as_hex: transaction });
  // Also returned for a transaction that the node already had, or that is mined.
  if (answer.status === "OK") return true;
  // Every node refuses for these reasons. Any other refusal may come from a node that lags behind, while others
  // have accepted the transaction.
  if (answer.double_spend || answer.fee_too_low) return false;
  throw new Error(`The node answered ${String(answer.status)}.`);
}

/** Whether the transaction is in the node's pool or mined. Throws if the node doesn't say. */
export async function isKnownToNode(txid: string): Promise<boolean> {
  const answer = await askNode("/get_transactions", { txs_hashes: [txid], prune: true });
  const { txs = [], missed_tx: missed = [] } = answer as { txs?: unknown[]; missed_tx?: unknown[] };
  if (txs.length + missed.length !== 1) {
    throw new Error(`The node answered ${String(answer.status)}.`);
  }
  return txs.length === 1;
}

export interface NodeFees {
  /** The fee that the wallet program pays while many payments are waiting. */
  busyPerByte: bigint;
  /** Every fee is rounded up to a multiple of this. */
  step: bigint;
}

export async function readFees(): Promise<NodeFees> {
  const { result } = await askNode("/json_rpc", {
    jsonrpc: "2.0",
    id: "0",
    method: "get_fee_estimate",
  });
  const { fees: [, busy] = [], quantization_mask: step = 1 } = result as {
    fees?: number[];
    quantization_mask?: number;
  };
  if (!busy) throw new Error("The node didn't name its fees.");
  return { busyPerByte: BigInt(busy), step: BigInt(step) };
}

/** Uses the wallet program's own connection, so that both talk to the same node. */
async function askNode(path: string, question: object): Promise<Record<string, unknown>> {
  const program = getLiveProgram();
  if (!program) throw new Error("No Monero wallet backend is running.");
  const limits = { timeoutMs: NODE_TIMEOUT_MS, maxBytes: MAX_ANSWER_BYTES };
  const response = await fetchWhole(`http://${program.link.address}${path}`, limits, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(question),
  });
  return (await response.json()) as Record<string, unknown>;
}
