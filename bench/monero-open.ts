// The time from a start to the balance of a Monero wallet, compared with the wallet program started by hand on
// the same file with the same switches.
import "../test/support/data-folder.js";
import { spawn } from "node:child_process";
import { once } from "node:events";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { startMoneroWalletRpc } from "../app/main/monero/program/start.js";
import { stopMoneroWalletRpc } from "../app/main/monero/program/stop.js";
import { walletRpcCall } from "../app/main/monero/rpc/calls.js";
import { openMoneroWallet } from "../app/main/monero/wallets/open-wallet.js";
import { type MoneroNetwork, moneroIsMissing, startMonero } from "../peers/monero/index.js";
import { REAL_WALLET_PROGRAM } from "../peers/monero/programs.js";
import { dataFolder } from "../test/support/data-folder.js";
import { freePort } from "../test/support/free-port.js";
import { walletFileIn } from "../test/support/monero-application.js";
import { printRatio } from "./lib/ratio.js";

/**
 * The median is the third of the five times in order, so one slow start doesn't decide the result.
 */
const RUNS = 5;

type Wallet = ReturnType<MoneroNetwork["addWallet"]>;

async function measureApplication(
  { launchIn }: MoneroNetwork,
  { file, password }: Wallet,
): Promise<number> {
  // The clock covers three steps that depend on each other: the program must run before a wallet
  // can be opened, and the wallet must be open before its balance can be asked for.
  const started = performance.now();
  await startMoneroWalletRpc(launchIn(path.dirname(file)));
  await openMoneroWallet({ walletFile: file, password });
  await walletRpcCall({ method: "get_balance", params: {}, timeoutMs: 60_000 });
  const elapsedMs = performance.now() - started;
  // Stopping isn't timed, but it's awaited, so that the program started by hand doesn't meet this
  // one on the same wallet file.
  await stopMoneroWalletRpc();
  return elapsedMs;
}

async function measureByHand(
  { settings }: MoneroNetwork,
  { file, password }: Wallet,
): Promise<number> {
  // Chosen before the clock starts, so finding a port doesn't count against the program.
  const port = await freePort();
  const started = performance.now();
  // Gets the wallet as a switch and opens it while starting, so no separate request to open it is
  // needed.
  const program = spawn(
    REAL_WALLET_PROGRAM,
    [
      `--wallet-file=${file}`,
      `--password=${password}`,
      `--daemon-address=${settings.daemonAddress}`,
      "--daemon-ssl=disabled",
      `--rpc-bind-port=${port}`,
      "--rpc-ssl=disabled",
      "--disable-rpc-login",
      `--log-file=${path.join(dataFolder, "by-hand.log")}`,
      `--shared-ringdb-dir=${path.join(dataFolder, "rings")}`,
    ],
    { stdio: "ignore" },
  );
  // Listens from the start, because an exit that came before the listener would never be noticed.
  const ended = once(program, "exit");
  const body = JSON.stringify({ jsonrpc: "2.0", id: "0", method: "get_balance" });
  const ask = () => fetch(`http://127.0.0.1:${port}/json_rpc`, { method: "POST", body });
  // A refused connection becomes null and an answer with an error status isn't `ok`; both lead to
  // another try. The time is late by at most the pause of about 5 ms and one request.
  while (!(await ask().catch(() => null))?.ok) await delay(5);
  const elapsedMs = performance.now() - started;
  // Ends the program at once, without a chance to save the wallet, and the wait that follows frees
  // the file for the next run.
  program.kill("SIGKILL");
  await ended;
  return elapsedMs;
}

async function compare(): Promise<void> {
  const monero = await startMonero();
  // Both ways open this one wallet in turn, so its contents can't favour either.
  const wallet = monero.addWallet("alice", walletFileIn(dataFolder, "alice"));
  const [own, byHand] = [[], []] as [number[], number[]];
  try {
    for (let run = 0; run < RUNS; run++) {
      own.push(await measureApplication(monero, wallet));
      byHand.push(await measureByHand(monero, wallet));
    }
  } finally {
    await monero.stop();
  }
  printRatio("From the start to a Monero wallet's balance, against by hand", "ms", own, byHand);
}

// Holds the message to print when the programs are missing; the bench then ends without starting a
// network.
if (moneroIsMissing) console.log(moneroIsMissing);
else await compare();
