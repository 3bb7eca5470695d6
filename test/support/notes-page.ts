// An open Zano wallet that shares its notes through the test's own server.
import { prepareZanoPage } from "./zano-page.js";
import { copyFileSync } from "node:fs";
import type { TestContext } from "node:test";
import { setConfig } from "../../app/main/config/config.js";
import { startNotesServer } from "../../peers/notes-server/index.js";
import { request } from "./request.js";

export async function prepareNotesPage(t: TestContext) {
  const page = await prepareZanoPage(t);
  const server = await startNotesServer();
  t.after(() => server.stop());
  setConfig({ zavarPartnerProxyBase: `${server.url}/`, notesSync: {} });
  const { walletFile, password } = page.wallet;
  await request("simplewallet:start", page.wallet);

  /** How far the clock is ahead for everything that measures time. */
  let passedMs = 0;
  const now = performance.now.bind(performance);
  t.mock.method(performance, "now", () => now() + passedMs);

  return {
    ...page,
    server,
    pass: (ms: number) => void (passedMs += ms),
    enable: (author: string, file = walletFile) =>
      request("notes:enable", { walletFile: file, password, author }),
    /** Opens the same wallet as another computer with its seed would. */
    async openAsOther(): Promise<string> {
      const file = `${walletFile}.other.zan`;
      copyFileSync(walletFile, file);
      await request("simplewallet:start", { walletFile: file, password });
      return file;
    },
  };
}
