// What must be known about earlier transactions before another is made from the same account.
import type { PendingTx } from "../model.js";
import { TxPlanError } from "../plan/error.js";
import { followUpAll, followUpEach } from "./follow-up.js";
import { assertNoneUnconfirmed, pendingForActive } from "./nonces.js";
import { isGivenUp, isWrittenOff, nameOf, sameAddress } from "./pending-record.js";
import { type EthereumSession, isOpen } from "./session.js";

/**
 * Throws while a transaction of the account is unconfirmed. Also throws if one to the same payee was reported
 * as not made and has gone through after all, since the user may be about to repeat it.
 */
export async function settleBeforeSigning(session: EthereumSession, payee: string): Promise<void> {
  const toldBefore = writtenOff(session);
  await followUpAll(session);
  assertStillOpen(session);
  assertNoneUnconfirmed(session);

  const told = new Map([...writtenOff(session), ...toldBefore]);
  const doubtful = [...told.keys()].filter(
    (record) =>
      isGivenUp(record) || (record.status === "replaced" && sameAddress(payee, record.to)),
  );
  await followUpEach(session, doubtful);
  assertStillOpen(session);

  const found = [...told.keys()].find(
    (record) => !isWrittenOff(record) && sameAddress(payee, record.to),
  );
  if (!found) return;
  const reported = told.get(found) === "replaced" ? "reported as replaced" : "stopped sending";
  throw new TxPlanError(
    "earlier-transaction-found",
    `An earlier ${nameOf(found)} to this address, which the wallet had ${reported}, ${becameOf(found)}. Check your history before you send another.`,
    { hash: found.hash },
  );
}

function writtenOff(session: EthereumSession): Map<PendingTx, PendingTx["status"]> {
  const records = pendingForActive(session).mine.filter(isWrittenOff);
  return new Map(records.map((record) => [record, record.status]));
}

function becameOf({ status }: PendingTx): string {
  if (status === "confirmed") return "has gone through after all: the network has confirmed it";
  if (status === "failed") return "was included in a block after all and failed there";
  return "has reached the network after all and is pending";
}

function assertStillOpen(session: EthereumSession): void {
  if (!isOpen(session)) throw new Error("No Ethereum wallet is open");
}
