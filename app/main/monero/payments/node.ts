// What the node itself says of a payment. The wallet program has one sentence for a node that refuses and
// for one whose reply was lost.
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { getLiveProgram } from "../running-program.js";

const NODE_TIMEOUT_MS = 15_000;
/** Of the largest transaction, as text. */
const MAX_ANSWER_BYTES = 5_000_000;

/** Hands the transaction to the node, and answers whether it has it now. Fails when it doesn't tell. */
export async function offerToNode(transaction: string): Promise<boolean> {
  const answer = await askNode("/sendrawtransaction", { tx_as_hex: transaction });
  // Also for one that it had, or that is mined.
  if (answer.status === "OK") return true;
  // These hold for every node. For the rest, one that lags behind may refuse what others have taken.
  if (answer.double_spend || answer.fee_too_low) return false;
  throw new Error(`The node answered ${String(answer.status)}.`);
}

/** Whether the transaction waits with the node or is mined. Fails when it doesn't tell. */
export async function isKnownToNode(txid: string): Promise<boolean> {
  const answer = await askNode("/get_transactions", { txs_hashes: [txid], prune: true });
  const { txs = [], missed_tx: missed = [] } = answer as { txs?: unknown[]; missed_tx?: unknown[] };
  if (txs.length + missed.length !== 1) {
    throw new Error(`The node answered ${String(answer.status)}.`);
  }
  return txs.length === 1;
}

/** On the wallet program's own way, so that both speak to the same node. */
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
