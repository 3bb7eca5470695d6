import {
  ETHEREUM_EXPLORER_URL,
  TRON_EXPLORER_URL,
  ZANO_EXPLORER_URL,
} from "../../../bridge/build-settings.js";
import { coinByChain } from "./coins.js";

/** Of a transaction on a network by the bridge's name for it; "" without an id. */
export function explorerForChain(chain: string, transactionId: string): string {
  if (!transactionId) return "";
  const id = encodeURIComponent(transactionId);
  const coin = coinByChain(chain);
  if (coin) return coin.explorerTx + id;
  if (chain === "TRON") return `${TRON_EXPLORER_URL}/#/transaction/${id}`;
  if (chain === "ETHEREUM") return `${ETHEREUM_EXPLORER_URL}/tx/${id}`;
  return `${ZANO_EXPLORER_URL}/transaction/${id}`;
}
