import fileSystem from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import type { TestContext } from "node:test";
import { getUserDataPaths } from "../../app/main/config/folders.js";

/**
 * Pretends that the application's own disk is full, while the wallets are on another one, which has room. Returns a
 * function that ends this.
 */
export function fillDisk(t: TestContext): () => void {
  const { userData } = getUserDataPaths();
  const statfs = t.mock.method(fileSystem, "statfsSync", (folder: string) => ({
    bavail: folder.startsWith(userData) ? 1 : 1_000_000,
    bsize: 4096,
  }));
  syncBuiltinESMExports();
  function free(): void {
    statfs.mock.restore();
    syncBuiltinESMExports();
  }
  t.after(free);
  return free;
}
