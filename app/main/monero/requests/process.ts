// Starts and ends Monero's wallet program. It has no wallet open until a request opens one.
import { DEFAULT_MONERO_NODE } from "../../../contract/build-settings.js";
import type { MoneroStartAnswer, MoneroStartOptions } from "../../../contract/records/monero.js";
import { getConfig } from "../../config/config.js";
import { getUserDataPaths } from "../../config/folders.js";
import { handle } from "../../handle.js";
import { validateLoopbackBindIp } from "../../wallets/validators.js";
import { moneroWalletRpcCandidates, resolveMoneroWalletRpcPath } from "../program/find-program.js";
import { startMoneroWalletRpc } from "../program/start.js";
import { stopMoneroWalletRpc } from "../program/stop.js";
import type { LaunchArguments } from "../running-program.js";
import { getMoneroState } from "../state.js";
import { moneroWalletCall } from "../wallets/wallet-calls.js";

let startInFlight: Promise<MoneroStartAnswer> | null = null;

handle("monero:state", getMoneroState);

/** Callers during a start share its result. */
handle("monero:start", (options) => {
  if (startInFlight) return startInFlight;
  const starting = start(options).finally(() => {
    if (startInFlight === starting) startInFlight = null;
  });
  startInFlight = starting;
  return starting;
});

handle("monero:stop", () => {
  moneroWalletCall();
  // The running start is cancelled; later callers need a new one.
  startInFlight = null;
  // Saving may take long, so the page learns from the state when the program has ended.
  void stopMoneroWalletRpc();
  return { ok: true };
});

handle("monero:resolveExe", () => {
  const override = getConfig().monero.walletRpcExePath.trim();
  return {
    resolved: resolveMoneroWalletRpcPath(override),
    candidates: moneroWalletRpcCandidates(override),
  };
});

async function start(options?: MoneroStartOptions): Promise<MoneroStartAnswer> {
  const started = await startMoneroWalletRpc(moneroRuntimeConfig(options));
  const state = getMoneroState();
  if ("stopped" in started) return { ok: false, stopped: true, state };
  return { ok: true, state, ...started };
}

/** The page can choose neither the program nor the folder of its wallets. */
function moneroRuntimeConfig(options: MoneroStartOptions = {}): LaunchArguments {
  const { monero } = getConfig();
  const { rpcBindIp = monero.walletRpcBindIp } = options;
  return {
    daemonAddress: options.daemonAddress || monero.daemonAddress || DEFAULT_MONERO_NODE,
    rpcBindIp: validateLoopbackBindIp(rpcBindIp, "monero.walletRpcBindIp"),
    walletDir: getUserDataPaths().moneroWalletsDir,
    walletRpcExePath: monero.walletRpcExePath.trim(),
  };
}
