// Opens a wallet: decrypts its file, then keeps it in step with the network until it is closed.
import { setTimeout as sleep } from "node:timers/promises";
import type { AccountView, EthereumNetwork } from "../../../contract/records/ethereum.js";
import { RpcManager } from "../../ethereum-rpc/manager.js";
import { redactEndpoint } from "../../redact-endpoint.js";
import { createStopwatch } from "../../stopwatch.js";
import { type FileKey, forgetKey } from "../../wallets/encrypted-file.js";
import { createHeldPlans } from "../../wallets/held-plans.js";
import { ensureAccounts } from "../accounts/account-list.js";
import { walletFromMnemonic } from "../keys.js";
import type { EthereumWalletPayload } from "../model.js";
import { publicNotices } from "../pending/notices.js";
import { persistPayload } from "../persist-payload.js";
import { chainIdFor } from "../rpc/endpoints.js";
import {
  type EthereumSession,
  getSession,
  type HeldPlan,
  isOpen,
  POLL_INTERVAL_MS,
  resetState,
  setSession,
  updateState,
} from "../session.js";
import { openWalletFile } from "../store.js";
import { publicAccounts, publicBalance } from "./balance-views.js";
import { close } from "./close.js";
import { findEndpoint } from "./connect.js";
import { scheduleRefresh } from "./refresh.js";

/** Endpoints and tokens are looked up for the network that the wallet file names, whatever the settings say. */
export interface OpenOptions extends Pick<
  EthereumSession,
  "tokensFor" | "spamFilterFor" | "proxyBase" | "authorize"
> {
  /** An absolute path. */
  walletFile: string;
  password: string;
  endpointsFor: (network: EthereumNetwork) => readonly string[];
  /** Used only while all of the others fail. */
  sparesFor?: (network: EthereumNetwork) => readonly string[];
  /** Looks for newer endpoints, which `endpointsFor` then returns. Opening the wallet doesn't wait for it. */
  renewEndpoints?: () => Promise<unknown>;
}

export interface OpenedWallet {
  ok: true;
  walletFile: string;
  network: EthereumNetwork;
  address: string;
  accounts: AccountView[];
  instance: number;
}

let openings = 0;

/** Doesn't wait for any endpoint: the phrase, the addresses and the last balances are in the file. */
export function open(options: OpenOptions): OpenedWallet {
  const { session, isOutdated } = unlock(options);
  // Up to here, the wallet that was open before is untouched.
  close();
  setSession(session);
  resetState({ status: "opening", walletFile: session.walletFile });
  if (isOutdated) persistPayload(session);
  const { instance, walletFile, network, chainId, address, accountIndex } = session;
  const accounts = publicAccounts(session);
  updateState({
    status: "connecting",
    network,
    chainId,
    address,
    accountIndex,
    accounts,
    balance: publicBalance(session),
    txNotices: publicNotices(session),
  });
  void connect(session, options);
  return { ok: true, walletFile, network, address, accounts, instance };
}

function unlock(options: OpenOptions): { session: EthereumSession; isOutdated: boolean } {
  let key: FileKey | undefined;
  try {
    const file = openWalletFile(options.walletFile, options.password);
    key = file.key;
    const isOutdated = ensureAccounts(file.payload);
    return { session: createSession(options, file), isOutdated };
  } catch (error) {
    if (key) forgetKey(key);
    if (!getSession()) resetState({ lastError: (error as Error).message });
    throw error;
  }
}

function createSession(
  options: OpenOptions,
  { payload, key }: { payload: EthereumWalletPayload; key: FileKey },
): EthereumSession {
  const { walletFile, endpointsFor, tokensFor, spamFilterFor, proxyBase, authorize } = options;
  const { network = "mainnet", mnemonic, passphrase, activeAccountIndex } = payload;
  const chainId = chainIdFor(network);
  const endpoints = endpointsFor(network);
  if (endpoints.length === 0) {
    throw new Error(`No Ethereum RPC endpoints configured for ${network}`);
  }
  payload.pendingTxs ??= [];
  const wallet = walletFromMnemonic(mnemonic, passphrase, activeAccountIndex);
  const session: EthereumSession = {
    instance: ++openings,
    walletFile,
    fileKey: key,
    network,
    chainId,
    payload,
    manager: new RpcManager({
      endpoints,
      spares: options.sparesFor?.(network),
      expectChainId: chainId,
      onEndpointAdopted(url) {
        if (isOpen(session)) updateState({ endpoint: redactEndpoint(url) });
      },
    }),
    tokensFor,
    spamFilterFor,
    proxyBase,
    authorize,
    now: Date.now,
    sleep: (ms) => sleep(ms, undefined, { ref: false }),

    wallet,
    address: wallet.address,
    accountIndex: activeAccountIndex,
    accountHolds: new Set(),

    plans: createHeldPlans<HeldPlan>(),
    broadcasting: new Set(),
    settling: null,
    handed: new Map(),
    shownAt: new Map(),
    checkedAt: new Map(),
    stopwatch: createStopwatch(() => session.now()),

    balanceBlocks: new Map(),
    lastGoodHistory: null,
    scanBlockTimestamps: new Map(),
    accountSearchDueAt: 0,
    usageCheckDueAt: 0,

    refreshBusy: false,
    refreshAgain: false,
    refreshTimer: null,
    pollTimer: null,
  };
  return session;
}

async function connect(
  session: EthereumSession,
  { endpointsFor, renewEndpoints }: OpenOptions,
): Promise<void> {
  session.pollTimer = setInterval(() => scheduleRefresh(session), POLL_INTERVAL_MS).unref();
  const renewal = renewEndpoints?.();
  await findEndpoint(session);
  await renewal;
  if (!isOpen(session)) return;
  if (session.manager.useEndpoints(endpointsFor(session.network))) await findEndpoint(session);
}
