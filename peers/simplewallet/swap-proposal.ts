// A signed proposal to swap assets inside the Zano chain. Here it is JSON in hex, so that the other side can
// read it back.
import { newHash, nowInSeconds, type Output, type Transaction } from "../zano-node/index.js";

interface Leg {
  asset_id: string;
  /** As the caller wrote it: a number or its digits. */
  amount: number | string;
}

export interface SwapProposal {
  initiator: string;
  destination_address: string;
  proposal: {
    /** What the other side gets. */
    to_finalizer: Leg[];
    /** What the proposing wallet gets. */
    to_initiator: Leg[];
    fee_paid_by_a: number | string;
  };
  /** The coins that the initiator spends, and the change. */
  inputs: string[];
  change: Output[];
}

export function writeProposal(proposal: SwapProposal): string {
  const text = JSON.stringify(proposal, (_, value: unknown) =>
    typeof value === "bigint" ? String(value) : value,
  );
  return Buffer.from(text).toString("hex");
}

export function readProposal(hex: string): SwapProposal {
  return JSON.parse(Buffer.from(hex, "hex").toString()) as SwapProposal;
}

/** The transaction that a proposal becomes once the other side has signed it as well. */
export function toTransaction(swap: SwapProposal): Transaction {
  const pay = (address: string, legs: Leg[]) =>
    legs.map(({ asset_id, amount }) => ({
      address,
      assetId: asset_id,
      amount: BigInt(amount),
      paymentId: "",
    }));
  const { to_finalizer, to_initiator, fee_paid_by_a } = swap.proposal;
  return {
    hash: newHash(),
    kind: "payment",
    inputs: swap.inputs,
    outputs: [
      ...pay(swap.destination_address, to_finalizer),
      ...pay(swap.initiator, to_initiator),
      ...swap.change.map((output) => ({ ...output, amount: BigInt(output.amount) })),
    ],
    fee: BigInt(fee_paid_by_a),
    comment: "",
    timestamp: nowInSeconds(),
  };
}
