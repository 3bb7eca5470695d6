// The main process with Monero's real wallet program, used through a page's requests.
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import path from "node:path";
import "../../../../app/main/ipc/index.js";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import { setConfig } from "../../../../app/main/config/config.js";
import "../../../../app/main/monero/requests/index.js";
import { REAL_WALLET_PROGRAM } from "../../../../peers/monero/programs.js";
import { startMonero } from "../../../../peers/monero/index.js";
import { request } from "../../../support/request.js";

export { dataFolder };
export const needsPassword =
  "authorization_required: this operation needs a fresh password confirmation";

export async function startApplication({ program = REAL_WALLET_PROGRAM } = {}) {
  const network = await startMonero();
  setConfig({ monero: { ...network.settings, walletRpcExePath: program } });
  const { moneroWalletsDir } = getUserDataPaths();
  const [alice, bob] = (["alice", "bob"] as const).map((name) =>
    network.addWallet(name, path.join(moneroWalletsDir, name)),
  ) as [ReturnType<typeof network.addWallet>, ReturnType<typeof network.addWallet>];

  return {
    network,
    alice,
    bob,
    start: () => request("monero:start"),
    open: ({ file, password }: { file: string; password: string }) =>
      request("monero:openWallet", { walletFile: file, password }),
    /** Confirms the password as the page's prompt does. */
    confirm: async ({ file, password }: { file: string; password: string }): Promise<void> => {
      assert.ok((await request("wallet:verifyPassword", { walletFile: file, password })).ok);
    },
    async stop(): Promise<void> {
      await request("monero:stop");
      while ((await request("monero:state")).status !== "stopped") {
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
      await network.stop();
    },
  };
}

/** Returns the wallet program's result, or its refusal as a string. */
export async function call<Result>(method: string, params: object = {}): Promise<Result | string> {
  const answer = await request("monero:rpc", { method, params, timeoutMs: 60_000 });
  return answer.ok ? (answer.data.result as Result) : answer.error;
}

/** The address of the wallet that the program has open, or its refusal when there is none. */
export async function loadedAddress(): Promise<string> {
  const answer = await call<{ address: string }>("get_address");
  return typeof answer === "string" ? answer : answer.address;
}
