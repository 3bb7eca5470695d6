import path from "node:path";
import type { RecordsNotice } from "../../../contract/records/bitcoin.js";
import { listSetAside } from "../pending-store.js";
import type { BitcoinSession } from "./session.js";

/** What the user must be told about the file with the pending payments, if anything. */
export function recordsNoticeFor({
  recordsFile,
  recordsBlocked,
}: Pick<BitcoinSession, "recordsFile" | "recordsBlocked">): RecordsNotice | null {
  const fileName = path.basename(recordsFile);
  if (recordsBlocked) return { kind: recordsBlocked, fileName };
  const keptAs = listSetAside(recordsFile);
  return keptAs.length > 0 ? { kind: "set-aside", fileName, keptAs } : null;
}
