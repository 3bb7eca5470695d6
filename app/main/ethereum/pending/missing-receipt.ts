// What became of a transaction that will never have a receipt, for callers that wait for one.
import type { MissingReceipt } from "../../swap/deposits/signer.js";
import { isSameHex } from "../same-hex.js";
import { getSession } from "../session.js";
import { explainRefusal } from "./broadcast-verdict.js";

/** Null while it may still be mined, and if the open wallet doesn't know it. */
export function explainMissingReceipt(hash: string): MissingReceipt | null {
  const records = getSession()?.payload.pendingTxs ?? [];
  const record = records.find((candidate) => isSameHex(hash, candidate.hash));
  switch (record?.status) {
    case "unsent":
    case "stopped": {
      const { status, gaveUpReason } = record;
      return { status, ...(gaveUpReason && { reason: explainRefusal(gaveUpReason).reason }) };
    }
    case "replaced":
      return { status: "replaced", by: record.replacedBy ?? "other" };
    default:
      return null;
  }
}
