// Chooses the nonce of a new transaction. Two transactions with one nonce exclude each other, and a gap between nonces
// holds up all that come after it.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, hasOneHost } from "../../ethereum-rpc/quorum.js";
import { isGivenUp, isWrittenOff, nameOf, ownRecords } from "../pending/record.js";
import { TxPlanError } from "../plan/error.js";
import { nextNonce } from "../plan/nonce.js";
import { isSameHex } from "../same-hex.js";
import type { EthereumSession } from "../session.js";

/**
 * The counts are compared until the next block, which comes after 12 seconds. It may hold the payment, or make
 * a slow endpoint catch up.
 */
const RECOUNT_EVERY_MS = 3_000;
const MAX_RECOUNTS = 5;

export interface NonceChoice {
  /** Comes after every payment that an endpoint counts. */
  nonce: number;
  /** Set if only one endpoint counts a payment that the wallet didn't make. With this nonce, it would be replaced. */
  replacingNonce?: number;
}

/**
 * Takes up to a block's time if the endpoints disagree, since another wallet with the same phrase may have sent a payment
 * that only some of them know. `assertUnchanged` is called after every wait.
 */
export async function chooseNonce(
  session: EthereumSession,
  to: string,
  assertUnchanged: () => void,
): Promise<NonceChoice> {
  for (let recounts = 0; ; recounts++) {
    const counts = await countTransactions(session);
    assertUnchanged();
    // The wallet's own payments explain most differences.
    const nonces = counts.map((count) => nonceForNext(session, count, to));
    const [nonce, second = nonce] = nonces.toSorted((one, other) => other - one) as [
      number,
      number?,
    ];
    if (nonce === second) return { nonce };
    if (recounts === MAX_RECOUNTS) return { nonce, replacingNonce: second };
    await session.sleep(RECOUNT_EVERY_MS);
    assertUnchanged();
  }
}

/** The account's transactions as each host counts them, with the pending ones that it knows. */
async function countTransactions({ manager, address }: EthereumSession): Promise<number[]> {
  const count = async (request: RpcRequest, block: "pending" | "latest") =>
    Number(hexToBigInt(await request("eth_getTransactionCount", [address, block])));
  // Asked for at once, since a slow endpoint would need seconds more for it later.
  const mined = hasOneHost(manager) ? null : count(manager.request, "latest");
  mined?.catch(() => {});
  const { answers } = await askHosts(manager, (request) => count(request, "pending"), {
    waitsForAll: true,
  });
  // If the others are silent, a single pool can be wrong.
  return mined && answers.length === 1 ? [...answers, await mined] : answers;
}

/**
 * The nonce for a new transaction if the chain counts this many. A transaction that was given up may still be with some
 * node, so the next one gets its nonce: then only one of the two can be mined.
 */
export function nonceForNext(session: EthereumSession, count: number, to: string): number {
  const held = heldNonces(session);
  const usual = nextNonce(count, held);
  const own = ownRecords(session);
  const givenUp = own.filter((record) => isGivenUp(record) && Number.isInteger(record.nonce));

  const inDoubt = own.find(
    (record) =>
      record.nonceUsedSeenAt !== undefined &&
      (isGivenUp(record) || record.broadcastUnconfirmed) &&
      isSameHex(to, record.to),
  );
  if (inDoubt) {
    const standing = isGivenUp(inDoubt) ? ", which the wallet had stopped sending," : "";
    throw new TxPlanError(
      "earlier-transaction-checking",
      `An earlier ${nameOf(inDoubt)} to this address${standing} may have gone through after all. The wallet is checking. Try again in a few minutes, and check your history first.`,
      { hash: inDoubt.hash },
    );
  }

  const live = givenUp.filter(({ nonceUsedSeenAt }) => nonceUsedSeenAt === undefined);
  const free = live.map(({ nonce }) => nonce).filter((nonce) => !held.includes(nonce));
  const next = Math.min(usual, ...free);

  const rival = live.find(({ nonce, to: payee }) => nonce !== next && isSameHex(to, payee));
  if (rival) {
    throw new TxPlanError(
      "earlier-transaction-unsettled",
      `An earlier ${nameOf(rival)} to this address was never confirmed and may still go through, so sending another now could pay twice. Wait until this account's pending transactions have confirmed, or until the earlier one is gone from your history, then try again.`,
      { hash: rival.hash },
    );
  }
  return next;
}

/** A written-off transaction doesn't hold its nonce: the gap would strand every later transaction. */
export function heldNonces(session: EthereumSession): number[] {
  return ownRecords(session)
    .filter((record) => !isWrittenOff(record))
    .map(({ nonce }) => nonce);
}
