// The one Ethereum wallet outside the application that the user has paired with it.
import { EventEmitter } from "node:events";
import type { WcPairing, WcSessionSummary } from "../../../bridge/records/wallet-connect.js";
import { withTimeLimit } from "../../time-limit.js";
import {
  callClient,
  type Client,
  closeClient,
  endSession,
  findSession,
  forgetSession,
  getProjectId,
  offerSession,
  openClient,
  reachRelay,
  type Session,
} from "./client.js";
import type { OutsideTransaction, OutsideWallet, TransactionOutcome } from "./outside-wallet.js";
import { readFailure } from "./request-failure.js";

interface Pairing {
  answer?: Promise<WcPairing>;
}

const CHAIN_ID = 1;
const CHAIN = `eip155:${CHAIN_ID}`;
const SEND = "eth_sendTransaction";
const SWITCH = "wallet_switchEthereumChain";
/** No more than a deposit takes, because some wallets refuse whoever asks for more. */
const WANTED = {
  eip155: {
    chains: [CHAIN],
    methods: [SEND, SWITCH],
    events: ["accountsChanged", "chainChanged"],
  },
};
/** The least that the client accepts. */
const MIN_EXPIRY_SECONDS = 300;
/** Wallets tell of the other chain a moment after they have answered. */
const SWITCH_NEWS_LIMIT_MS = 3000;
const SHUTDOWN_LIMIT_MS = 1500;
const NO_RELAY =
  "The WalletConnect service can't be reached. Check your internet connection and try again.";
const NOT_CONFIGURED = "WalletConnect is not configured (missing project id).";
const NO_SESSION = { reason: "No wallet is connected.", code: "WC_NO_SESSION" } as const;

export const outsideWallet = createOutsideWallet();

export function createOutsideWallet() {
  /** "session" comes with every change, and with every pairing that fails. */
  const events = new EventEmitter<{ session: [WcSessionSummary] }>();
  let opening: Promise<Client> | undefined;
  let client: Client | undefined;
  let session: Session | undefined;
  /** The pairing that is offered. Whoever ends it takes it away, and it then comes to nothing. */
  let pairing: Pairing | undefined;
  /** The topics of sessions that are no longer ours, while their wallets are told. */
  const ending = new Set<string>();

  const announce = (error?: string) =>
    void events.emit("session", { ...getSession(), ...(error && { error }) });

  function getSession(): WcSessionSummary {
    const configured = getProjectId() !== "";
    if (!session) {
      return { connected: false, account: "", chainId: CHAIN_ID, onMainnet: false, configured };
    }
    const accounts = getAccounts(session);
    const onMainnet = accounts.find(isOnMainnet);
    return {
      connected: true,
      account: (onMainnet ?? accounts[0])?.split(":")[2] ?? "",
      chainId: CHAIN_ID,
      onMainnet: onMainnet !== undefined,
      peer: session.peer.metadata.name || "",
      configured: true,
    };
  }

  /** Answers once there is a link; whether the wallet agrees is told as an event. */
  async function connect(): Promise<WcPairing> {
    if (!getProjectId())
      throw Object.assign(new Error(NOT_CONFIGURED), { code: "WC_NOT_CONFIGURED" });
    if (session) {
      announce();
      return { uri: "", alreadyConnected: true };
    }
    if (!pairing) {
      const own: Pairing = {};
      pairing = own;
      own.answer = offer(own).catch((error: unknown) => {
        if (pairing === own) pairing = undefined;
        throw error;
      });
    }
    return pairing.answer!;
  }

  async function offer(own: Pairing): Promise<WcPairing> {
    const opened = await open();
    if (pairing !== own) {
      await endAll(opened);
      throw new Error("The connection was ended.");
    }
    // The user paired it in an earlier run.
    const stored = opened.session.getAll().findLast(({ topic }) => !ending.has(topic));
    if (stored) {
      adopt(stored);
      return { uri: "", alreadyConnected: true };
    }
    const offered = await offerSession(opened, WANTED).catch(() => {
      throw new Error(NO_RELAY);
    });
    void settle(own, opened, callClient(offered.approval));
    return { uri: offered.uri ?? "", alreadyConnected: false };
  }

  async function settle(own: Pairing, opened: Client, approval: Promise<Session>): Promise<void> {
    try {
      const approved = await approval;
      if (pairing === own) adopt(approved);
      else await end(opened, approved.topic);
    } catch (error) {
      if (pairing !== own) return;
      pairing = undefined;
      announce(readFailure(error).message || "Connection was rejected.");
    }
  }

  function adopt(found: Session): void {
    pairing = undefined;
    session = found;
    announce();
  }

  async function open(): Promise<Client> {
    opening ??= openClient().then(
      (opened) => {
        const refresh = ({ topic }: { topic: string }) => {
          if (topic !== session?.topic) return;
          session = findSession(opened, topic);
          announce();
        };
        opened.on("session_delete", refresh);
        opened.on("session_expire", refresh);
        opened.on("session_update", refresh);
        opened.on("session_event", refresh);
        client = opened;
        return opened;
      },
      (error: unknown) => {
        opening = undefined;
        throw error;
      },
    );
    return opening;
  }

  /** Takes effect at once; answers when the wallet was told, or can't be. */
  async function disconnect(): Promise<void> {
    pairing = undefined;
    session = undefined;
    announce();
    if (client) await endAll(client);
  }

  async function endAll(opened: Client): Promise<void> {
    await Promise.all(opened.session.getAll().map(({ topic }) => end(opened, topic)));
  }

  async function end(opened: Client, topic: string): Promise<void> {
    if (ending.has(topic)) return;
    ending.add(topic);
    await endSession(opened, topic).finally(() => ending.delete(topic));
  }

  async function requestTransaction(
    transaction: OutsideTransaction,
    { expirySeconds = MIN_EXPIRY_SECONDS } = {},
  ): Promise<TransactionOutcome> {
    const [asked, opened] = [session, client];
    if (!asked || !opened) return { outcome: "unsent", ...NO_SESSION };
    if (!allows(asked, transaction.from)) {
      const reason =
        "The connected wallet doesn't offer this account on Ethereum. Connect it again.";
      return { outcome: "unsent", reason };
    }
    if (!(await reachRelay(opened))) return { outcome: "unsent", reason: NO_RELAY };
    if (session?.topic !== asked.topic) return { outcome: "unsent", ...NO_SESSION };
    try {
      const hash = await callClient(() =>
        opened.request<unknown>({
          topic: asked.topic,
          chainId: CHAIN,
          request: { method: SEND, params: [transaction] },
          expiry: Math.max(expirySeconds, MIN_EXPIRY_SECONDS),
        }),
      );
      if (typeof hash === "string" && /^0x[0-9a-f]{64}$/i.test(hash)) {
        return { outcome: "sent", hash };
      }
      return { outcome: "unknown", reason: "The wallet answered without a transaction." };
    } catch (error) {
      const { isRefusal, message } = readFailure(error);
      return { outcome: isRefusal ? "refused" : "unknown", reason: message };
    }
  }

  async function switchToMainnet(): Promise<WcSessionSummary> {
    const [asked, opened] = [session, client];
    // On another chain than the wallet's own the client would refuse to send it.
    const chainId = asked && getAccounts(asked)[0]?.split(":").slice(0, 2).join(":");
    if (!opened || !chainId) return getSession();
    try {
      const request = { method: SWITCH, params: [{ chainId: `0x${CHAIN_ID.toString(16)}` }] };
      await callClient(() =>
        opened.request({ topic: asked.topic, chainId, request, expiry: MIN_EXPIRY_SECONDS }),
      );
      if (!getSession().onMainnet) {
        const news = new Promise((resolve) => events.once("session", resolve));
        await withTimeLimit(news, SWITCH_NEWS_LIMIT_MS);
      }
    } catch (error) {
      console.warn("[wc] the wallet didn't change its network:", readFailure(error).message);
    }
    return getSession();
  }

  /** The wallet stays paired for the next start, unless the user has just ended that. */
  async function shutdown(): Promise<void> {
    const closing = client;
    pairing = session = client = opening = undefined;
    if (!closing) return;
    const forgotten = [...ending].map((topic) => forgetSession(closing, topic));
    const closed = Promise.all([...forgotten, closeClient(closing)]);
    await withTimeLimit(closed, SHUTDOWN_LIMIT_MS).catch(() => {});
  }

  return {
    events,
    getSession,
    connect,
    disconnect,
    requestTransaction,
    switchToMainnet,
    shutdown,
  } satisfies OutsideWallet & Record<string, unknown>;
}

/** Each as "eip155:", the chain, ":" and the address. */
function getAccounts(session: Session): string[] {
  return session.namespaces.eip155?.accounts ?? [];
}

function isOnMainnet(account: string): boolean {
  return account.startsWith(`${CHAIN}:`);
}

/** What the wallet didn't grant, the client refuses to send. */
function allows(session: Session, account: string): boolean {
  const wanted = `${CHAIN}:${account}`.toLowerCase();
  const hasAccount = getAccounts(session).some((granted) => granted.toLowerCase() === wanted);
  const hasMethod = session.namespaces.eip155?.methods.includes(SEND) ?? false;
  return hasAccount && hasMethod && session.expiry * 1000 > Date.now();
}
