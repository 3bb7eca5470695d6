// Chooses the nonce of a new transaction by what the endpoints count. Another wallet with the same phrase may have sent
// a payment that only some of them know.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, hasOneHost } from "../../ethereum-rpc/quorum.js";
import { nextNonce } from "../plan/nonce.js";
import { heldNonces, nonceForNext } from "./nonces.js";
import type { EthereumSession } from "./session.js";

/** Until the next block, which comes after 12 seconds. It may hold the payment, or make a slow endpoint catch up. */
const RECOUNT_EVERY_MS = 3_000;
const MAX_RECOUNTS = 5;

export interface NonceChoice {
  /** Comes after every payment that an endpoint counts. */
  nonce: number;
  /** Set if only one endpoint counts a payment that the wallet didn't make. With this nonce, it would be replaced. */
  replacingNonce?: number;
}

/** Takes up to a block's time if the endpoints disagree. `assertUnchanged` is called after every wait. */
export async function chooseNonce(
  session: EthereumSession,
  to: string,
  assertUnchanged: () => void,
): Promise<NonceChoice> {
  for (let recounts = 0; ; recounts++) {
    const counts = await countTransactions(session);
    assertUnchanged();
    // The wallet's own payments explain most differences.
    const held = heldNonces(session);
    const nonces = counts.map((count) => nonceForNext(session, nextNonce(count, held), to));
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
  const { answers } = await askHosts(manager, (request) => count(request, "pending"), {
    waitsForAll: true,
  });
  // The others are silent, and a single pool can be wrong.
  const isLone = answers.length === 1 && !hasOneHost(manager);
  return isLone ? [...answers, await count(manager.request, "latest")] : answers;
}
