// A transaction can combine only so many coins. The wallet program picks them at random, and so refuses payments that
// the account's largest coins could make. While it builds such a payment, all smaller coins are frozen.
import { setTimeout as sleep } from "node:timers/promises";
import type { LargestPayment } from "../../../contract/records/monero.js";
import { isAnswered } from "../../request-errors.js";
import { currentWallet } from "../current-wallet.js";
import { walletRpcCall } from "../rpc/calls.js";
import { inTurn } from "../turns.js";
import { whenWhole, whileNotWhole } from "../wallets/whole-wallet.js";
import { readAttribute, writeAttribute } from "./attributes.js";
import { readFees } from "./node.js";

/** As the wallet program lists it. Amounts that a number can't hold are text. */
interface Coin {
  amount: number | string;
  key_image: string;
  unlocked: boolean;
  frozen: boolean;
}

/** The wallet program fills a transaction with up to 146 coins, but needs room for some more to pay the fee. */
const MAX_COINS = 140;
/** The most that a payment weighs in bytes, without its coins, and for each of them. */
const PAYMENT_BYTES = 900n;
const COIN_BYTES = 680n;
/** Names the coins that are frozen for a payment. It is saved together with the coins. */
const FROZEN_ATTRIBUTE = "zuderud_eviduv_frozen_coins";
/** The wallet program answers nothing while it still builds a payment. */
const THAW_TIMEOUT_MS = 10 * 60_000;
/** For callers that keep the user waiting. A wallet that isn't busy answers within milliseconds. */
const SHORT_THAW_TIMEOUT_MS = 2_000;
const THAW_RETRY_MS = 5_000;

/** The most that the account can pay at once, even while the network is busy and fees are higher. */
export async function findLargestPayment(account: number): Promise<LargestPayment> {
  await whenWhole();
  const [coins, { busyPerByte: feePerByte }] = await Promise.all([listCoins(account), readFees()]);
  const values = coins
    .map(({ amount }) => BigInt(amount) - COIN_BYTES * feePerByte)
    .filter((value) => value > 0n);
  const sum = values.slice(0, MAX_COINS).reduce((total, value) => total + value, 0n);
  const atomic = sum - PAYMENT_BYTES * feePerByte;
  return { atomic: String(atomic > 0n ? atomic : 0n), leavesCoins: values.length > MAX_COINS };
}

/** Call this within a turn, because the balance is incomplete until `build` has ended. */
export async function withLargestCoins<Built>(
  account: number,
  build: () => Promise<Built>,
): Promise<Built> {
  // The names of coins that are still frozen mustn't be overwritten.
  await thawCoins();
  const smaller = (await listCoins(account)).slice(MAX_COINS).map(({ key_image }) => key_image);
  await writeAttribute(FROZEN_ATTRIBUTE, JSON.stringify(smaller));
  return whileNotWhole(async () => {
    try {
      for (const key_image of smaller) {
        await walletRpcCall({ method: "freeze", params: { key_image } });
      }
      return await build();
    } finally {
      await thawCoins().catch((error: Error) => {
        console.warn("[monero] some coins are still frozen:", error.message);
        void resumeThawing();
      });
    }
  });
}

/**
 * Call this after opening a wallet, which may have been saved while some of its coins were frozen. Continues until
 * they are thawed or the wallet is no longer open.
 */
export async function resumeThawing(): Promise<void> {
  const isSameWallet = currentWallet();
  while (isSameWallet()) {
    try {
      // This isn't part of the turn below, so that a lock doesn't have to wait for a scan.
      if (!(await readAttribute(FROZEN_ATTRIBUTE, THAW_TIMEOUT_MS))) return;
      // A payment keeps its turn for as long as its own coins are frozen.
      return await inTurn(async () => {
        if (isSameWallet()) await thawCoins(SHORT_THAW_TIMEOUT_MS);
      });
    } catch (error) {
      console.warn("[monero] some coins may still be frozen:", (error as Error).message);
      await sleep(THAW_RETRY_MS, undefined, { ref: false });
    }
  }
}

/** Call this within a turn. */
export async function thawCoins(timeoutMs = THAW_TIMEOUT_MS): Promise<void> {
  const frozen = JSON.parse((await readAttribute(FROZEN_ATTRIBUTE, timeoutMs)) || "[]") as string[];
  if (!frozen.length) return;
  for (const key_image of frozen) {
    await walletRpcCall({ method: "thaw", params: { key_image }, timeoutMs }).catch(
      (error: unknown) => {
        // After a rescan, the wallet may not know the coin yet, and then it isn't frozen.
        if (!isAnswered(error)) throw error;
      },
    );
  }
  await writeAttribute(FROZEN_ATTRIBUTE, "");
}

/** The coins that the account can spend now, largest first. */
async function listCoins(account: number): Promise<Coin[]> {
  const params = { transfer_type: "available", account_index: account };
  const { result } = await walletRpcCall({ method: "incoming_transfers", params });
  const { transfers = [] } = result as { transfers?: Coin[] };
  return transfers
    .filter(({ unlocked, frozen }) => unlocked && !frozen)
    .sort((one, other) => Number(other.amount) - Number(one.amount));
}
