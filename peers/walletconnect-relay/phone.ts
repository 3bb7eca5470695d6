// An Ethereum wallet on a phone, with WalletConnect's own client. It signs nothing: the test decides what it
// answers.
import { once, EventEmitter } from "node:events";
import { SignClient } from "@walletconnect/sign-client";

export interface PhoneBehaviour {
  /** The chains that it grants with its account, as numbers. */
  chains: number[];
  /** Rejects every session that is proposed, with these words if they are given. */
  declines?: boolean | string;
  /** The answer to a request: a result, or a refusal. Without one the request stays on the screen. */
  answer?: (method: string, params: unknown[]) => PhoneAnswer | Promise<PhoneAnswer>;
}

type PhoneAnswer = { result: unknown } | { error: { code: number; message: string } };

export interface PhoneRequest {
  method: string;
  params: unknown;
  chain: string;
}

const EVENTS = ["accountsChanged", "chainChanged"];
const METHODS = ["eth_sendTransaction", "wallet_switchEthereumChain"];

export async function startPhone(relayUrl: string, account: string, name = "Phone Wallet") {
  // Otherwise a wallet's client asks WalletConnect's server about every application.
  process.env.IS_VITEST = "true";
  const client = await SignClient.init({
    relayUrl,
    projectId: "phone",
    // Keeps its storage apart from the application's client when both run in one process.
    customStoragePrefix: "phone",
    metadata: { name, description: "", url: "https://phone.example", icons: [] },
    telemetryEnabled: false,
    logger: "silent",
  });
  // A second after its start, the client repeats what it hasn't finished handling. When that is the end of a session,
  // it leaves a rejected promise behind, which would fail the test.
  Object.assign(client.engine, { processPendingMessageEvents: async () => {} });
  const behaviour: PhoneBehaviour = { chains: [1] };
  const requests: PhoneRequest[] = [];
  const news = new EventEmitter();
  /** The topics of the sessions that the other side has ended. */
  const ended: string[] = [];

  const grant = () => ({
    eip155: {
      chains: behaviour.chains.map((chain) => `eip155:${chain}`),
      accounts: behaviour.chains.map((chain) => `eip155:${chain}:${account}`),
      methods: METHODS,
      events: EVENTS,
    },
  });

  client.on("session_proposal", ({ id }) => {
    const { declines } = behaviour;
    const message = typeof declines === "string" ? declines : "User rejected.";
    const answered = declines
      ? client.reject({ id, reason: { code: 5000, message } })
      : client.approve({ id, namespaces: grant() });
    answered.catch((error) => console.error("[phone]", error));
  });
  client.on("session_request", ({ id, topic, params }) => {
    const { method, params: given } = params.request as { method: string; params: unknown[] };
    requests.push({ method, params: given, chain: params.chainId });
    news.emit("request");
    if (!behaviour.answer) return;
    Promise.resolve(behaviour.answer(method, given))
      .then((answer) => client.respond({ topic, response: { id, jsonrpc: "2.0", ...answer } }))
      .catch((error) => console.error("[phone]", error));
  });
  client.on("session_delete", ({ topic }) => {
    ended.push(topic);
    news.emit("end");
  });

  const getTopic = () => client.session.getAll().at(-1)?.topic ?? "";
  return {
    behaviour,
    requests,
    ended,
    /** What happens when the user scans the code or pastes the link. */
    scan: (uri: string) => client.pair({ uri }),
    /** Tells the application which chains it grants now. */
    changeChains: async (chains: number[]) => {
      behaviour.chains = chains;
      await client.update({ topic: getTopic(), namespaces: grant() });
    },
    endSession: () =>
      client.disconnect({
        topic: getTopic(),
        reason: { code: 6000, message: "User disconnected" },
      }),
    waitForRequest: () => once(news, "request"),
    waitForEnd: () => once(news, "end"),
    async stop(): Promise<void> {
      client.core.heartbeat.stop();
      await client.core.relayer.transportClose();
    },
  };
}
