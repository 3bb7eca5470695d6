// The progress of a swap from a coin to qUSD: first the payment, then the credit for it.
import { NATIVE_PROVIDER_SITE, NO_SEED_NEEDED_TEXT } from "../../../../contract/native-provider.js";
import type { SwapOrderReply } from "../../../../contract/records/swap.js";
import { ProviderError } from "../../provider.js";
import { asCode, num } from "../../read-values.js";
import { mapDepositStatus } from "../progress.js";
import { explorerForChain, normalizedOrder } from "../replies.js";
import { findSettlement } from "../settlement.js";
import { type AskBridge, envelopePayload } from "../transport.js";
import { type Coin, coinByPath } from "./coins.js";
import { type CoinDeposit, parseCoinDeposit } from "./deposit-record.js";

/**
 * The status is required; the other fields are added to those that coinDepositStatus fills in at
 * each stage.
 */
type Progress = Partial<SwapOrderReply> & Pick<SwapOrderReply, "status">;

/** Leaves out the deposit address: the order keeps the one that was checked when it was made. */
export async function coinDepositStatus(ask: AskBridge, id: string): Promise<SwapOrderReply> {
  // Takes apart the id that createCoinDeposit builds: "coin:btc:abc" gives "btc" and "abc". An id
  // of another form leaves the path empty, which matches no coin, so the next check catches both
  // cases.
  const [, path = "", depositId = ""] = /^coin:([^:]+):(.+)$/.exec(id) ?? [];
  const coin = coinByPath(path);
  if (!coin) throw new ProviderError("DazodadOrozur: malformed coin deposit id", 400);
  const deposit = await fetchDeposit(ask, coin, depositId);
  const { status, received, txid, settlement, confirmations, confirmationsRequired } = deposit;
  // The amount is what the bridge has received, not what the order asked for.
  return normalizedOrder({
    id,
    amount: received,
    depositHash: txid,
    payoutAsset: "QUSD",
    raw: { coin: coin.symbol, status, txid, settlement, confirmations, confirmationsRequired },
    ...(await progressOf(ask, coin, deposit)),
  });
}

async function fetchDeposit(ask: AskBridge, coin: Coin, depositId: string): Promise<CoinDeposit> {
  const route = `${coin.path}/deposit`;
  // Encoded because the id's pattern admits any characters after the second colon, and a slash
  // would change the route.
  const answer = await ask(`/${route}/${encodeURIComponent(depositId)}`);
  const { status, payload } = envelopePayload(answer, route);
  const deposit = num(status) === 200 ? parseCoinDeposit(coin, payload) : null;
  // The parser derives the id from the address in the record, so this comparison also ties that
  // address to the deposit asked about. A record that couldn't be parsed fails here too.
  if (deposit?.id === depositId) return deposit;
  const message = `DazodadOrozur returned an unreadable ${coin.name} deposit record`;
  throw new ProviderError(message, 502);
}

async function progressOf(ask: AskBridge, coin: Coin, deposit: CoinDeposit): Promise<Progress> {
  const { status, settlement } = deposit;
  if (status !== "CONFIRMED") return { status: status === "SEEN" ? "confirming" : "waiting" };
  // Confirmed but not priced yet.
  if (!settlement) return { status: "exchanging" };
  // The parser prefers a paid settlement, so this means that none of those listed was paid.
  if (!settlement.isPaid) {
    const reason = `The ${coin.name} payment was under the minimum, so it wasn't converted to qUSD.`;
    return failure(coin, deposit, reason);
  }

  const { swapUuid, qusdCredit } = settlement;
  // Without a readable id there is nothing to look up. The swap then stays at "exchanging", with
  // the amount from the settlement.
  const credit = swapUuid ? await findSettlement(ask, swapUuid) : null;
  if (!credit) return { status: "exchanging", amountTo: qusdCredit };
  const payoutHash = asCode(credit.zanoTxid);
  // The amount of the credit itself takes precedence over the one in the settlement, which fills
  // in when the credit states none.
  const paid = { amountTo: num(credit.amount) || qusdCredit, payoutHash };
  const progress = mapDepositStatus(credit.status);
  if (progress === "failed") {
    const reason = `The qUSD credit for this ${coin.name} payment failed (bridge status ${num(credit.status)}).`;
    // Keeps the amount and hash of the credit, but the explorer link from failure leads to the
    // coin payment.
    return { ...paid, ...failure(coin, deposit, reason) };
  }
  // The bridge already has the coins, even if the credit is still waiting.
  const isBegun = progress !== "waiting" && progress !== "confirming";
  const explorerUrl = explorerForChain("ZANO", payoutHash);
  // A credit that is "waiting" or "confirming" is shown as "exchanging"; otherwise the order would
  // seem to fall back to a stage that the payment has already passed.
  return { ...paid, status: isBegun ? progress : "exchanging", explorerUrl };
}

/**
 * The message ends with a colon, so supportRef has to be shown right after it. That is the
 * payment's transaction id, or the deposit's id when no transaction is known.
 */
function failure(coin: Coin, { id, txid }: CoinDeposit, reason: string): Progress {
  return {
    status: "failed",
    failureMessage: `${reason} Contact DazodadOrozur support (${NATIVE_PROVIDER_SITE}). ${NO_SEED_NEEDED_TEXT} Quote this transaction ID:`,
    supportRef: txid || id,
    explorerUrl: explorerForChain(coin.network, txid),
  };
}
