// Brings notices before the user one at a time, each once. The engine offers them again until it hears that
// they were seen.
import type { TxNotice } from "../../../contract/records/ethereum.js";

interface NoticeQueueOptions {
  /** Answers whether the user has put it away. */
  show: (notice: TxNotice) => Promise<boolean>;
  /** Tells the engine. */
  seen: (id: string) => Promise<unknown>;
}

export function createTxNotices({ show, seen }: NoticeQueueOptions) {
  /** On screen, waiting, or put away by the user. */
  const handled = new Set<string>();
  let waiting: TxNotice[] = [];
  let isShowing = false;

  /** Answers those that weren't there before. */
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
      // One that fails is offered again after the next start.
      if (isDismissed) await seen(id).catch(() => {});
      else handled.delete(id);
    }
    isShowing = false;
  }

  /** Lets go of those that wait, which the engine offers again. */
  function drop(): void {
    for (const { id } of waiting) handled.delete(id);
    waiting = [];
  }

  return { update, drop };
}
