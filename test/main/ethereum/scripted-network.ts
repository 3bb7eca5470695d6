// An open wallet whose endpoints do what a test says, on a clock that moves only when the test or the wallet
// waits.
import { dataFolder } from "../../support/data-folder.js";
import { randomUUID } from "node:crypto";
import path from "node:path";
import type { TestContext } from "node:test";
import { keccak_256 } from "@noble/hashes/sha3.js";
import { recordAndBroadcast } from "../../../app/main/ethereum/engine/record-and-broadcast.js";
import { followUpAll } from "../../../app/main/ethereum/pending/follow-up.js";
import {
  type EthereumSession,
  type HeldPlan,
  setSession,
} from "../../../app/main/ethereum/session.js";
import { walletFromMnemonic } from "../../../app/main/ethereum/keys.js";
import type { PendingTx } from "../../../app/main/ethereum/model.js";
import { planEthSend } from "../../../app/main/ethereum/plan/eth-send.js";
import { signTransactionPlan } from "../../../app/main/ethereum/plan/sign.js";
import { RpcManager } from "../../../app/main/ethereum-rpc/manager.js";
import { loadWallet, openWalletFile, saveWallet } from "../../../app/main/ethereum/store.js";
import { createStopwatch } from "../../../app/main/stopwatch.js";
import { createHeldPlans } from "../../../app/main/wallets/held-plans.js";

const PHRASE = "test test test test test test test test test test test junk";
const PASSWORD = "correct horse";
export const MINUTE_MS = 60_000;
export const PAYEE = "0x70997970C51812dc3A010C7d01b50e0d17dc79C8";
export const OTHER_PAYEE = "0x3C44CdDdB6a900fa2b585dd299e03d12FA4293BC";

/** What an endpoint does with a signed transaction. Only the first two keep it. */
type Reception =
  | "takes"
  /** Keeps it, but the reply is lost. */
  | "takes silently"
  /** Returns the hash, but drops it. */
  | "claims"
  | "silent"
  | "unreachable"
  | { refuses: string };

export interface Endpoint {
  /** Used one after another; the last one is repeated. */
  receives: Reception[];
  /** Leaves all requests unanswered, or only those for transactions. */
  mute?: "always" | "eth_getTransactionByHash";
  /** Returns null for every transaction. */
  isBlind?: boolean;
  /** No longer has the receipts of mined transactions. */
  isForgetful?: boolean;
  pool: Set<string>;
  /** Receipts by hash. */
  mined: Map<string, Record<string, unknown>>;
  /** How many transactions of the account are mined. */
  count: number;
  /** How often it was sent a transaction. */
  given: number;
}

export function endpoint(...receives: Reception[]): Endpoint {
  return { receives, pool: new Set(), mined: new Map(), count: 0, given: 0 };
}

/** Puts the transaction into a block that the endpoint knows. */
export function mineAt({ pool, mined }: Endpoint, hash: string, status = "0x1"): void {
  pool.delete(hash);
  mined.set(hash, {
    status,
    blockNumber: "0x10",
    gasUsed: "0x5208",
    effectiveGasPrice: "0x3b9aca00",
  });
}

export function openWallet(t: TestContext, endpoints: Endpoint[], records: PendingTx[] = []) {
  const clock = { ms: 1_800_000_000_000 };
  const { address, privateKey } = walletFromMnemonic(PHRASE);
  const walletFile = path.join(dataFolder, `${randomUUID()}.ethw`);
  const payload = {
    version: 1 as const,
    mnemonic: PHRASE,
    address,
    accounts: [{ index: 0, address, label: "Account 1" }],
    activeAccountIndex: 0,
    pendingTxs: records,
    createdAt: 1,
  };
  saveWallet(walletFile, payload, PASSWORD);
  const urls = endpoints.map((_, index) => `http://endpoint-${index}`);

  /** Opens the file as it is, as if the application had just started. */
  function open(): EthereumSession {
    const { payload: saved, key: fileKey } = openWalletFile(walletFile, PASSWORD);
    const session: EthereumSession = {
      instance: 1,
      walletFile,
      fileKey,
      network: "mainnet",
      chainId: 1,
      payload: saved,
      manager: new RpcManager({
        endpoints: urls,
        now: () => clock.ms,
        fetchImpl: (url, init) => answer(endpoints[urls.indexOf(url as string)]!, init),
      }),
      now: () => clock.ms,
      sleep: (ms) => Promise.resolve(void (clock.ms += ms)),
      authorize: () => {},
      wallet: { address, privateKey },
      address,
      accountIndex: 0,
      accountHolds: new Set(),
      plans: createHeldPlans<HeldPlan>(),
      broadcasting: new Set(),
      settling: null,
      handed: new Map(),
      shownAt: new Map(),
      checkedAt: new Map(),
      stopwatch: createStopwatch(() => clock.ms),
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
    setSession(session);
    return session;
  }

  t.after(() => setSession(null));
  t.mock.method(console, "warn", () => {});
  const session = open();
  return {
    session,
    clock,
    walletFile,
    open,
    /** The records saved in the file. */
    saved: () => loadWallet(walletFile, PASSWORD).pendingTxs,
    /** Lets that much time pass, with a pass every 15 seconds as long as the wallet is open. */
    wait: async (ms: number, passed = session, everyMs = 15_000) => {
      const end = clock.ms + ms;
      while (clock.ms < end) {
        clock.ms += everyMs;
        await followUpAll(passed);
      }
    },
  };
}

/** Signs and sends a payment of the open wallet. */
export function pay(session: EthereumSession, { nonce = 0, to = PAYEE, valueWei = 1n } = {}) {
  const { hash, rawTransaction, plan } = signPayment(session, { nonce, to, valueWei });
  const fields = {
    hash,
    nonce,
    from: session.address,
    to,
    kind: "eth" as const,
    amountAtomic: String(valueWei),
    symbol: "ETH",
    decimals: 18,
    maxCostWei: String(plan.maxCostWei),
    createdAt: session.now(),
  };
  return { hash, report: recordAndBroadcast(session, fields, rawTransaction) };
}

function signPayment(
  { wallet }: EthereumSession,
  { nonce, to, valueWei }: { nonce: number; to: string; valueWei: bigint },
) {
  const plan = planEthSend({
    chainId: 1,
    to,
    balanceWei: 10n ** 18n,
    amountWei: valueWei,
    maxFeePerGas: 10n ** 9n,
    maxPriorityFeePerGas: 10n ** 9n,
    nonce,
  });
  return { plan, ...signTransactionPlan(plan, wallet.privateKey) };
}

async function answer(asked: Endpoint, init: RequestInit | undefined): Promise<Response> {
  const { method, params } = JSON.parse(init?.body as string) as {
    method: string;
    params: [string];
  };
  if (method === "eth_sendRawTransaction") return receive(asked, params[0]);
  if (asked.mute === "always" || asked.mute === method) throw silence();
  const [hash] = params;
  const isKnown = !asked.isBlind && (asked.pool.has(hash) || asked.mined.has(hash));
  switch (method) {
    case "eth_getTransactionByHash":
      return result(
        isKnown ? { hash, blockNumber: asked.mined.get(hash)?.blockNumber ?? null } : null,
      );
    case "eth_getTransactionReceipt":
      return result((isKnown && !asked.isForgetful && asked.mined.get(hash)) || null);
    case "eth_getBlockByNumber":
      return result({ transactions: [...asked.mined.keys()].slice(-1) });
    case "eth_getTransactionCount":
      return result(`0x${asked.count.toString(16)}`);
    default:
      throw new Error(`Nothing answers ${method}`);
  }
}

async function receive(asked: Endpoint, rawTransaction: string): Promise<Response> {
  asked.given++;
  const bytes = Buffer.from(rawTransaction.slice(2), "hex");
  const hash = `0x${Buffer.from(keccak_256(bytes)).toString("hex")}`;
  const reception = asked.receives.length > 1 ? asked.receives.shift()! : asked.receives[0]!;
  if (typeof reception === "object") {
    return Response.json({ error: { code: -32_000, message: reception.refuses } });
  }
  if (reception === "unreachable") {
    const cause = Object.assign(new Error("connect ECONNREFUSED"), { code: "ECONNREFUSED" });
    throw new TypeError("fetch failed", { cause });
  }
  if (reception.startsWith("takes")) asked.pool.add(hash);
  if (reception === "takes" || reception === "claims") return result(hash);
  throw silence();
}

const result = (value: unknown) => Response.json({ jsonrpc: "2.0", id: 1, result: value });
const silence = () => new DOMException("The operation timed out", "TimeoutError");
