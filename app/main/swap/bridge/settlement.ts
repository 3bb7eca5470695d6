// Looks up what the bridge credits on Zano for a deposit elsewhere.
import type { SwapOrderReply } from "../../../contract/records/swap.js";
import { findDepositFate } from "../deposit-run/deposit-fate.js";
import { ProviderError } from "../provider.js";
import { asCode, asRecord, asText, num } from "../read-values.js";
import { mapDepositStatus } from "./progress.js";
import { explorerForChain, normalizedOrder } from "./replies.js";
import { type AskBridge, isSuccess, refusalMessage } from "./transport.js";

/** Null if the bridge doesn't know the deposit yet, as right after it was sent. Throws if the bridge can't tell. */
export async function findSettlement(
  ask: AskBridge,
  uuid: string,
): Promise<Record<string, unknown> | null> {
  const answer = await ask(`/zano-side-uuid/${encodeURIComponent(uuid)}`);
  const { status, json } = answer;
  if (status >= 500 || json === null) {
    throw new ProviderError(refusalMessage(answer, "zano-side-uuid"), status);
  }
  const settlement = asRecord(asRecord(json).payload);
  return isSuccess(status) && asText(settlement.status) ? settlement : null;
}

/** The status of a deposit that the user signed on Ethereum. The id ends in the uuid that was sent with it. */
export async function signedDepositStatus(ask: AskBridge, id: string): Promise<SwapOrderReply> {
  const uuid = id.slice(id.indexOf(":") + 1);
  if (!uuid) throw new ProviderError("DazodadOrozur: missing deposit uuid", 400);
  const settlement = await findSettlement(ask, uuid);
  if (!settlement) {
    const { failure, isReplaced } = await findDepositFate(uuid);
    if (failure) return normalizedOrder({ id, status: "failed", failureMessage: failure });
    return normalizedOrder({ id, status: "waiting", isDepositReplaced: isReplaced });
  }
  const payoutHash = asCode(settlement.zanoTxid);
  return normalizedOrder({
    id,
    status: mapDepositStatus(settlement.status),
    amountTo: num(settlement.amount),
    // The asset wasn't named before payouts in ZANO existed.
    payoutAsset: asCode(settlement.asset).toUpperCase() === "ZANO" ? "ZANO" : "QUSD",
    payoutHash,
    explorerUrl: explorerForChain("ZANO", payoutHash),
    raw: settlement,
  });
}
