// What the pages save, kept in memory in place of the main process's files.
import type { KeptKey } from "../../app/contract/kept-items.js";
import { loadKeptItems } from "../../app/renderer/lib/page/kept-items.js";

export const keptOnDisk = {
  items: new Map<string, string>(),
  /** The copies made of damaged texts. */
  copies: [] as string[],
  isFull: false,
  /** The items whose file can't be read at the moment. */
  unread: new Set<string>(),
  read: (key: KeptKey) => JSON.parse(keptOnDisk.items.get(key) ?? "{}") as Record<string, unknown>,
};

const methods = {
  keptRead: async () =>
    Object.fromEntries(
      [...keptOnDisk.items].map(([key, text]) => [
        key,
        keptOnDisk.unread.has(key) ? { unreadFile: `/kept/${key}.json` } : text,
      ]),
    ),
  async keptWrite(key: string, text: string) {
    if (keptOnDisk.isFull) throw new Error("ENOSPC: no space left on device");
    keptOnDisk.items.set(key, text);
  },
  async keptCopy(key: string) {
    keptOnDisk.copies.push(keptOnDisk.items.get(key) ?? "");
    return `/kept/${key}.json.damaged-1`;
  },
};

/** Loads the saved items as a page does when it starts. `items` replaces everything saved before. */
export async function startWithKeptItems(items: Record<string, string> = {}): Promise<void> {
  keptOnDisk.items = new Map(Object.entries(items));
  keptOnDisk.copies = [];
  keptOnDisk.isFull = false;
  keptOnDisk.unread.clear();
  globalThis.zano ??= {} as typeof zano;
  Object.assign(zano, methods);
  await loadKeptItems();
}
