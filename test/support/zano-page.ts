// A simulated Zano network with a wallet, and the request handlers set up for it.
import { prepareZanoWallet } from "./zano-wallet.js";
import type { TestContext } from "node:test";
import { setConfig } from "../../app/main/config/config.js";
import "../../app/main/ipc/index.js";
import "../../app/main/zano/requests/index.js";
import { request } from "./request.js";

export async function prepareZanoPage(t: TestContext) {
  const prepared = await prepareZanoWallet(t, { speed: 50 });
  const { launch } = prepared;
  setConfig({
    simplewalletExePath: launch.simplewalletExePath,
    daemonAddress: launch.daemonAddress,
    walletRpcBindPort: launch.rpcBindPort,
    companionPort: launch.rpcBindPort + 1,
    lastWalletPath: launch.walletFile,
    spendConfirm: true,
  });
  const { walletFile, password } = launch;
  return {
    ...prepared,
    wallet: { walletFile, password, address: prepared.wallet.address, seed: prepared.wallet.seed },
    /** Confirms the password as a page does before a payment. */
    confirm: () => request("wallet:verifyPassword", { walletFile, password }),
  };
}
