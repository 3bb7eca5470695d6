// How far the wallet has read the chain. The wallet program reports this only while it runs, but a
// node can be chosen at other times too.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";

const KEY = "qw.zano.readHeight";

/** 0 if unknown. */
export const getReadHeight = () => Number(readItem(KEY)) || 0;

/** Called with every report of the program. A wallet that is still scanning has no useful height. */
export function noteReadHeight(report: SimplewalletState): void {
  const { status, isScanning, daemonLinkDown, walletHeight } = report;
  if (status !== "running" || isScanning || daemonLinkDown || !walletHeight) return;
  if (walletHeight !== getReadHeight()) writeItem(KEY, String(walletHeight));
}
