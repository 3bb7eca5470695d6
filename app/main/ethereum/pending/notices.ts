// Tells the user when a transaction turned out differently than expected. The notices are saved with the
// records in the wallet file until the page has shown them.
import type { TxNotice } from "../../../contract/records/ethereum.js";
import type { PendingNotice, PendingTx } from "../model.js";
import { persistPayload } from "../persist-payload.js";
import { type EthereumSession, requireSession, updateState } from "../session.js";
import { explainRefusal } from "./broadcast-verdict.js";

export function publicNotices({ payload }: Pick<EthereumSession, "payload">): TxNotice[] {
  return payload.pendingTxs.flatMap((record) =>
    record.notice ? [describe(record, record.notice)] : [],
  );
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
  const shown = session.payload.pendingTxs.filter(
    (record) => record.notice && noticeId(record, record.notice) === id,
  );
  for (const record of shown) delete record.notice;
  if (shown.length > 0) publishPending(session);
  return { ok: true };
}

/** Every notice needs its own id, since the page shows each id only once. */
function noticeId({ hash, noticed }: PendingTx, { kind }: PendingNotice): string {
  const nth = noticed?.[kind] ?? 1;
  return `${hash.toLowerCase()}:${kind}${nth > 1 ? `:${nth}` : ""}`;
}

/** Old files can lack fields. */
function describe(record: PendingTx, notice: PendingNotice): TxNotice {
  const { hash, kind, label = "", to = "", amountAtomic = "0" } = record;
  const { symbol = "ETH", decimals = 18, gaveUpReason, replacedBy, sentAs } = record;
  const { after, wasShown } = notice;
  const txKind = kind === "call" || kind === "token" ? kind : "eth";
  return {
    id: noticeId(record, notice),
    kind: notice.kind,
    hash: hash.toLowerCase(),
    txKind,
    ...(txKind === "call" && { label }),
    to,
    amountAtomic,
    symbol,
    decimals,
    ...(gaveUpReason && { reason: explainRefusal(gaveUpReason).reason }),
    ...(replacedBy && { by: replacedBy }),
    ...(after && { after }),
    ...(wasShown && { wasShown }),
    ...(sentAs && { wasRepeated: true }),
  };
}
