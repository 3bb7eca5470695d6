// The relay between an application and a wallet: it keeps encrypted messages until their recipient connects.
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { acceptWebSocket } from "./web-socket.js";

export interface RelayBehaviour {
  /** Delivers requests and the end of a session, but never confirms them to their sender. */
  losesReceipts?: boolean;
}

/**
 * A message as it is kept. `sender` is the client's identity, not its connection, so that clients
 * don't get their own messages back after reconnecting.
 */
interface Message {
  topic: string;
  message: string;
  tag: number;
  sender: string;
}

/**
 * One open socket: its line from `acceptWebSocket`, with the client's identity and its topics
 * added.
 */
interface Connection {
  /** Stays the same when the client reconnects. */
  client: string;
  topics: Set<string>;
  sendText: (text: string) => void;
  ping: () => void;
  drop: () => void;
  lose: () => void;
}

/**
 * Each method uses only some of these. The rest have to be converted before use.
 */
type Params = Record<string, unknown> & { topic: string; topics: string[] };

const PING_MS = 15_000;
/** The tags of a request and of the end of a session. */
const LOST_TAGS = [1108, 1112];

export async function startWalletConnectRelay() {
  /** May be changed at any time. */
  const behaviour: RelayBehaviour = {};
  const connections = new Set<Connection>();
  // Nothing is removed while the relay runs, so a client that subscribes again gets the topic's
  // earlier messages again.
  const messages: Message[] = [];
  let nextId = 1;

  // The topic doubles as the subscription's id, the same one that `subscribe` returns.
  // `publishedAt` is the time of this delivery, even for a message that has waited.
  function deliver(to: Connection, { topic, message, tag }: Message): void {
    const data = { topic, message, tag, publishedAt: Date.now() };
    const params = { id: topic, data };
    to.sendText(
      JSON.stringify({ id: nextId++, jsonrpc: "2.0", method: "irn_subscription", params }),
    );
  }

  // The message is kept first, whether or not anyone listens. Whoever is subscribed gets it now,
  // and others once they subscribe.
  function publish(sender: string, topic: string, message: unknown, tag: number): void {
    const kept = { topic, message: String(message), tag, sender };
    messages.push(kept);
    for (const connection of connections) {
      if (connection.client !== sender && connection.topics.has(topic)) deliver(connection, kept);
    }
  }

  function subscribe(connection: Connection, topic: string): string {
    connection.topics.add(topic);
    // Chosen right after the topic is added, with no pause between. A message published later goes
    // out through `publish` and isn't in this list, so this subscription delivers neither twice.
    const waiting = messages.filter(
      (message) => message.topic === topic && message.sender !== connection.client,
    );
    // After the reply. Clients ignore messages that they've had before.
    setImmediate(() => waiting.forEach((message) => deliver(connection, message)));
    return topic;
  }

  function answer(connection: Connection, method: string, params: Params): unknown {
    const { client } = connection;
    switch (method) {
      case "irn_subscribe":
        return subscribe(connection, params.topic);
      case "irn_batchSubscribe":
        return params.topics.map((topic) => subscribe(connection, topic));
      case "irn_unsubscribe":
        // True only if the connection was subscribed to the topic.
        return connection.topics.delete(params.topic);
      case "irn_publish":
        publish(client, params.topic, params.message, Number(params.tag));
        return true;
      case "wc_proposeSession": {
        const pairingTopic = String(params.pairingTopic);
        // The proposer needs this subscription for the wallet's response, which is published on
        // the same topic.
        subscribe(connection, pairingTopic);
        publish(client, pairingTopic, params.sessionProposal, 1100);
        return true;
      }
      case "wc_approveSession": {
        const sessionTopic = String(params.sessionTopic);
        // The wallet listens on the new topic for what the application sends there. The
        // application itself may subscribe later: the settlement request published below is kept
        // for it.
        subscribe(connection, sessionTopic);
        publish(client, String(params.pairingTopic), params.sessionProposalResponse, 1101);
        publish(client, sessionTopic, params.sessionSettlementRequest, 1102);
        return true;
      }
      default:
        throw new Error(`the relay doesn't know ${method}`);
    }
  }

  const server = createServer();
  server.on("upgrade", (request, socket) => {
    const token = new URL(request.url!, "http://localhost").searchParams.get("auth")!;
    // The token's middle part holds its claims as JSON in base64url. `iss` names the client and is
    // what makes it recognizable after a reconnection.
    const claims = Buffer.from(token.split(".")[1]!, "base64url").toString();
    const { iss } = JSON.parse(claims) as { iss: string };
    // The callback uses `connection`, which is declared below it, so it must not run before this
    // handler has passed that declaration.
    const line = acceptWebSocket(request, socket, (text) => {
      const { id, method, params } = JSON.parse(text) as {
        id: string;
        method?: string;
        params: Params;
      };
      // A client's confirmation of what it was sent.
      if (!method) return;
      // Carried out before the check below, so with `losesReceipts` the other side still gets the
      // message and only the sender's confirmation is missing.
      const result = answer(connection, method, params);
      if (behaviour.losesReceipts && LOST_TAGS.includes(Number(params.tag))) return;
      connection.sendText(JSON.stringify({ id, jsonrpc: "2.0", result }));
    });
    // A client that reconnects starts with no topics and has to subscribe again, which also brings
    // what it missed.
    const connection: Connection = { client: iss, topics: new Set(), ...line };
    connections.add(connection);
    const pings = setInterval(line.ping, PING_MS);
    // Otherwise the pings would go on, and `publish` would still write to the closed socket.
    socket.on("close", () => {
      clearInterval(pings);
      connections.delete(connection);
    });
  });

  // Port 0 lets the system choose a free port, which can be read only once the server is
  // listening.
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  return {
    behaviour,
    url: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** The oldest connection goes silent but stays open, as when a computer changes its network. */
    loseConnection(): void {
      // A Set keeps the order of insertion, and closed connections have left it, so the first is
      // the oldest one open. There must be at least one.
      const [oldest] = connections;
      oldest!.lose();
    },
    async stop(): Promise<void> {
      // Listens for "close" before closing, so that the event can't be missed. The server closes
      // only when its sockets have ended, which is why each connection is dropped before the wait.
      const closed = once(server, "close");
      server.close();
      for (const { drop } of connections) drop();
      await closed;
    },
  };
}
