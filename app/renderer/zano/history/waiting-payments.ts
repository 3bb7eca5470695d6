// The open wallet's payments that aren't in a block yet.
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { forgetListed, type Recipient, type WaitingSend } from "../../lib/send/send-attempts.js";
import { onSessionChange } from "../state.js";
import type { Transfer } from "./transfer.js";
import { buildHistoryTxModel, type HistoryTxModel } from "./tx-model.js";

let unconfirmed: Transfer[] = [];

onSessionChange(() => {
  unconfirmed = [];
});

/** Takes the wallet's newest transfers. */
export function keepUnconfirmed(newest: Transfer[]): void {
  forgetListed(newest.map(({ tx_hash = "" }) => tx_hash));
  unconfirmed = newest.filter(({ height }) => !height);
}

/** Finds an integrated address only if the payment was made on this computer. */
export function listWaitingSends({ recipient, assetId }: Recipient): WaitingSend[] {
  return unconfirmed
    .map((transfer) => buildHistoryTxModel(transfer, {}))
    .filter(
      (model) =>
        model.type === "sent" &&
        model.statusLabel !== "Failed" &&
        model.counterpartyAddress === recipient &&
        getPaidAsset(model) === assetId,
    )
    .map(({ txHash: txId, amountText: amount }) => ({ txId, amount }));
}

/** Beside another asset, ZANO is only the fee. */
const getPaidAsset = ({ assetIds }: HistoryTxModel) =>
  assetIds.find((id) => id !== ZANO_ASSET_ID) ?? ZANO_ASSET_ID;
