// Shows notices one at a time, each once. The engine keeps offering them until it is told that they were
// seen.
import type { TxNotice } from "../../../contract/records/ethereum.js";

interface NoticeQueueOptions {
  /** Returns whether the user dismissed the notice. */
  show: (notice: TxNotice) => Promise<boolean>;
  /** Tells the engine that the user has seen it. */
  seen: (id: string) => Promise<unknown>;
}

export function createTxNotices({ show, seen }: NoticeQueueOptions) {
  /** Notices that are on screen, waiting, or dismissed. */
  const handled = new Set<string>();
  let waiting: TxNotice[] = [];
  let isShowing = false;

  /** Returns the notices that are new. */
  function update(notices: readonly TxNotice[]): TxNotice[] {
    const added = notices.filter(({ id }) => id && !handled.has(id));
    for (const { id } of added) handled.add(id);
    waiting.push(...added);
    if (added.length && !isShowing) void showAll();
    return added;
  }

  async function showAll(): Promise<void> {
    isShowing = true;
    for (let notice; (notice = waiting.shift());) {
      const { id } = notice;
      const isDismissed = await show(notice).catch(() => false);
      // If this fails, the engine offers the notice again after the next start.
      if (isDismissed) await seen(id).catch(() => {});
      else handled.delete(id);
    }
    isShowing = false;
  }

  /** Drops the waiting notices. The engine will offer them again. */
  function drop(): void {
    for (const { id } of waiting) handled.delete(id);
    waiting = [];
  }

  return { update, drop };
}
