// Tells the user when a transaction turned out differently than expected. The notices are saved with the
// records in the wallet file until the page has shown them.
import type { TxNotice } from "../../../contract/records/ethereum.js";
import type { PendingTx } from "../model.js";
import { persistPayload } from "./persist-payload.js";
import { type EthereumSession, requireSession, updateState } from "./session.js";

/** Every notice needs its own id, since the page shows each id only once. */
function noticeId({ hash, notice }: PendingTx): string | null {
  if (!notice) return null;
  const { kind, nth = 1 } = notice;
  return `${hash.toLowerCase()}:${kind}${nth > 1 ? `:${nth}` : ""}`;
}

export function publicNotices({ payload }: Pick<EthereumSession, "payload">): TxNotice[] {
  return payload.pendingTxs.flatMap((record) => {
    const { notice } = record;
    return notice ? [{ id: noticeId(record)!, ...describe(record), ...tell(notice) }] : [];
  });
}

export function publishNotices(session: EthereumSession): void {
  updateState({ txNotices: publicNotices(session) });
}

/** Called after records have changed. */
export function publishPending(session: EthereumSession): void {
  persistPayload(session);
  publishNotices(session);
}

/** Called once the page has shown the notice. */
export function acknowledgeNotice(id: string): { ok: true } {
  const session = requireSession();
  const shown = session.payload.pendingTxs.filter((record) => noticeId(record) === id);
  for (const record of shown) delete record.notice;
  if (shown.length > 0) publishPending(session);
  return { ok: true };
}

/** Old files can lack fields. */
function describe(record: Partial<PendingTx> & { hash: string }) {
  const { hash, kind, label = "", to = "", amountAtomic = "0" } = record;
  const { symbol = "ETH", decimals = 18 } = record;
  const txKind = kind === "call" || kind === "token" ? kind : "eth";
  return {
    hash: hash.toLowerCase(),
    txKind,
    ...(txKind === "call" && { label }),
    to,
    amountAtomic,
    symbol,
    decimals,
  } as const;
}

function tell({ kind, reason, by, after }: NonNullable<PendingTx["notice"]>) {
  return { kind, ...(reason && { reason }), ...(by && { by }), ...(after && { after }) };
}
