// Debian's `electrum`: an independent wallet on the same network as ours.
import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { promisify } from "node:util";
import type { ServerAddress } from "../../app/contract/records/configuration.js";
import type { Purpose } from "../../app/main/bitcoin/model.js";
import { freePort } from "./free-port.js";
import { WAIT_LIMIT_MS } from "./until.js";

const PROGRAM = "/usr/bin/electrum";
const SCRIPT_TYPES: Record<Purpose, string> = { 84: "p2wpkh", 49: "p2wpkh-p2sh", 44: "standard" };
/** Electrum accepts such a phrase only in its own window, so its code is asked for the account's key. */
const ACCOUNT_KEY = `
import sys
from electrum import constants, keystore
constants.set_signet()
phrase, passphrase, purpose, script_type = sys.argv[1:]
seed = keystore.bip39_to_seed(phrase, passphrase)
print(keystore.from_bip43_rootseed(seed, f"m/{purpose}'/1'/0'", xtype=script_type).xprv)`;

/** Why tests that need it must be skipped, or false. */
export const electrumIsMissing = existsSync(PROGRAM) ? false : `There is no ${PROGRAM}`;

export interface ElectrumWalletOptions {
  phrase: string;
  passphrase?: string;
  purpose?: Purpose;
  server: ServerAddress;
}

/** Opens a phrase's wallet on signet. */
export async function openInElectrum({
  phrase,
  passphrase = "",
  purpose = 84,
  server,
}: ElectrumWalletOptions) {
  const { folder, request, stop } = await startDaemon(server);
  const wallet = path.join(folder, "wallet");
  try {
    const { stdout } = await promisify(execFile)("/usr/bin/python3", [
      "-c",
      ACCOUNT_KEY,
      phrase,
      passphrase,
      String(purpose),
      SCRIPT_TYPES[purpose],
    ]);
    await untilAnswering(request);
    await request("restore", { text: stdout.trim(), wallet_path: wallet });
    await request("load_wallet", { wallet_path: wallet });
  } catch (error) {
    await stop();
    throw error;
  }
  return {
    request: <T>(method: string, params: object = {}) => request<T>(method, { wallet, ...params }),
    /** The amount in bitcoin, the rate in satoshis per virtual byte. */
    async pay(destination: string, amount: string, feerate: number): Promise<string> {
      const tx = await request<string>("payto", { wallet, destination, amount, feerate });
      return request<string>("broadcast", { tx });
    },
    stop,
  };
}

type Request = <T>(method: string, params?: object) => Promise<T>;

async function startDaemon({ host, port }: ServerAddress) {
  const folder = mkdtempSync(path.join(os.tmpdir(), "electrum-"));
  const [rpcuser, rpcpassword, rpcport] = ["test", "test", await freePort()];
  mkdirSync(path.join(folder, "signet"));
  writeFileSync(
    path.join(folder, "signet/config"),
    JSON.stringify({ config_version: 3, rpcuser, rpcpassword, rpcport }),
  );
  const place = `${host}:${port}:s`;
  const daemon = spawn(
    PROGRAM,
    ["--signet", "-D", folder, "daemon", "--rpcsock", "tcp", "--oneserver", "--server", place],
    { stdio: "ignore" },
  );
  const ended = once(daemon, "exit");

  const request: Request = async <T>(method: string, params: object = {}) => {
    const response = await fetch(`http://127.0.0.1:${rpcport}`, {
      method: "POST",
      headers: { authorization: `Basic ${btoa(`${rpcuser}:${rpcpassword}`)}` },
      body: JSON.stringify({ id: 1, method, params }),
    });
    const { result, error } = (await response.json()) as { result: T; error?: { message: string } };
    if (error) throw new Error(`electrum ${method}: ${error.message}`);
    return result;
  };

  return {
    folder,
    request,
    stop: async (): Promise<void> => {
      daemon.kill();
      await ended;
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

async function untilAnswering(request: Request): Promise<void> {
  for (const deadline = Date.now() + WAIT_LIMIT_MS; ; await wait(50)) {
    try {
      return void (await request("version"));
    } catch (error) {
      if (Date.now() > deadline) throw error;
    }
  }
}
