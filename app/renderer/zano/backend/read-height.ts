// How far the wallet has read the chain. The wallet program tells it only while it runs, but a node is
// also chosen while none does.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";

const KEY = "qw.zano.readHeight";

/** 0 when nothing is known. */
export const getReadHeight = () => Number(readItem(KEY)) || 0;

/** For every report of the program. The height of a wallet that still reads says nothing yet. */
export function noteReadHeight(report: SimplewalletState): void {
  const { status, isScanning, daemonLinkDown, walletHeight } = report;
  if (status !== "running" || isScanning || daemonLinkDown || !walletHeight) return;
  if (walletHeight !== getReadHeight()) writeItem(KEY, String(walletHeight));
}
