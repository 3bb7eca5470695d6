// A simulated Zano network, a wallet on it, and all that a start of the wallet program needs.
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import type { TestContext } from "node:test";
import { stopSimplewallet } from "../../app/main/zano/program/index.js";
import { startZanoNetwork } from "../../peers/zano-network.js";
import { freePort } from "./free-port.js";

export async function prepareZanoWallet(t: TestContext, { speed = 20 } = {}) {
  const network = await startZanoNetwork({ speed });
  Object.assign(process.env, network.env);
  const folder = mkdtempSync(path.join(os.tmpdir(), "zano-wallet-"));
  t.after(async () => {
    await stopSimplewallet();
    await network.stop();
    rmSync(folder, { recursive: true });
  });
  // Its log lies beside the program, so each test needs a copy of its own.
  const program = path.join(folder, "simplewallet");
  copyFileSync(network.program, program);
  const wallet = network.createWallet(path.join(folder, "wallet.zan"), "right one");
  const launch = {
    walletFile: wallet.file,
    password: wallet.password,
    simplewalletExePath: program,
    daemonAddress: network.nodeAddress,
    rpcBindIp: "127.0.0.1",
    rpcBindPort: await freePort(),
    jwtSecret: "cd".repeat(32),
  };
  return { network, wallet, launch, log: path.join(folder, "simplewallet.log") };
}
