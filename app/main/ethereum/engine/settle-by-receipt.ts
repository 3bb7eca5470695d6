// Finds out, without the indexer, which of the active account's transactions may have been mined, and looks for
// those at once.
import { hexToBigInt } from "../amounts.js";
import type { PendingTx } from "../model.js";
import { lookFor } from "./look.js";
import { pendingForActive } from "./nonces.js";
import { publishPending } from "./notices.js";
import { isOpen } from "./pending-record.js";
import { readReceipt } from "./read-receipt.js";
import { type EthereumSession, isCurrent } from "./session.js";
import { markAccepted } from "./settle.js";

/** Never fails: what can't be asked stays as it is. */
export async function settleByReceipt(session: EthereumSession): Promise<void> {
  const { accountIndex, address, manager } = session;
  let minedNonce: Promise<number | null> | undefined;
  const readMinedNonce = () =>
    (minedNonce ??= manager
      .request("eth_getTransactionCount", [address, "latest"])
      .then((count) => Number(hexToBigInt(count)))
      .catch(() => null));
  const isJudged = (record: PendingTx) => isCurrent(session, accountIndex) && isOpen(record);

  let isChanged = false;
  for (const record of pendingForActive(session).mine) {
    if (!isJudged(record)) continue;
    const receipt = await manager
      .request("eth_getTransactionReceipt", [record.hash])
      .catch(() => undefined);
    if (receipt === undefined || !isJudged(record)) continue;
    if (readReceipt(receipt, record)) {
      if (record.broadcastUnconfirmed) {
        markAccepted(session, record);
        isChanged = true;
      }
    } else {
      // The broadcast's own follow-up and the regular looks have these.
      if (record.broadcastUnconfirmed || record.nonceUsedSeenAt !== undefined) continue;
      const nonce = await readMinedNonce();
      if (nonce === null || nonce <= record.nonce || !isJudged(record)) continue;
    }
    if (await lookFor(session, record)) isChanged = true;
  }
  if (isChanged && isCurrent(session, accountIndex)) publishPending(session);
}
