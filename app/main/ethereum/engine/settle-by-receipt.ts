// Finds out, without the indexer, which of the active account's transactions may have been mined, and looks for
// those at once.
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import type { PendingTx } from "../model.js";
import { lookFor } from "./look.js";
import { pendingForActive } from "./nonces.js";
import { publishPending } from "./notices.js";
import { isOpen } from "./pending-record.js";
import { readReceipt } from "./read-receipt.js";
import { type EthereumSession, isCurrent } from "./session.js";
import { markAccepted } from "./settle.js";

/** Never throws: if a request fails, the record stays as it is. */
export async function settleByReceipt(session: EthereumSession): Promise<void> {
  const { accountIndex, address, manager } = session;
  let minedNonce: Promise<number | null> | undefined;
  const readMinedNonce = () =>
    (minedNonce ??= manager
      .request("eth_getTransactionCount", [address, "latest"])
      .then((count) => Number(hexToBigInt(count)))
      .catch(() => null));
  const isJudged = (record: PendingTx) => isCurrent(session, accountIndex) && isOpen(record);

  /** Returns whether the record changed. */
  const settleOne = async (record: PendingTx): Promise<boolean> => {
    const receipt = await manager
      .request("eth_getTransactionReceipt", [record.hash])
      .catch(() => undefined);
    if (receipt === undefined || !isJudged(record)) return false;
    const isNews = record.broadcastUnconfirmed === true;
    if (readReceipt(receipt, record)) {
      if (isNews) markAccepted(session, record);
    } else {
      // The follow-up of the broadcast and the regular looks take care of these.
      if (isNews || record.nonceUsedSeenAt !== undefined) return false;
      const nonce = await readMinedNonce();
      if (nonce === null || nonce <= record.nonce || !isJudged(record)) return false;
    }
    return (await lookFor(session, record)) || isNews;
  };
  // They run in parallel, since the history waits for all of them.
  const changes = await Promise.all(pendingForActive(session).mine.filter(isJudged).map(settleOne));
  if (changes.includes(true) && isCurrent(session, accountIndex)) publishPending(session);
}
