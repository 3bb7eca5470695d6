// The connection to an Electrum server: one JSON object per line over TLS, and all the ways in which the
// connection or the server can fail.
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer, type AddressInfo, type Socket } from "node:net";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { createServer as createTlsServer, type TLSSocket } from "node:tls";
import type { BroadcastBehaviour, ElectrumBehaviour } from "./behaviour.js";
import type { Chain, ChainChange } from "./chain.js";
import {
  AnsweredError,
  BROADCAST,
  createMethods,
  HEADERS,
  refusal,
  SCRIPT_HASH,
} from "./methods.js";
import { createPackets } from "./packets.js";
import { chainUntil } from "./stopped-chain.js";
import {
  CONNECTION_POINTS,
  createAccount,
  createThrottle,
  ERROR_POINTS,
  pointsOf,
} from "./throttle.js";
import { decodeTransaction, txidOf } from "./transaction.js";

/**
 * How often a slowed connection sends its next bit.
 */
const TRICKLE_MS = 50;

interface Request {
  id: unknown;
  method: string;
  params?: unknown[];
}

interface Session {
  socket: TLSSocket;
  followsHeaders: boolean;
  /** The last status that the client was sent, by script hash. */
  statuses: Map<string, unknown>;
  throttle: ReturnType<typeof createThrottle>;
  packets: ReturnType<typeof createPackets>;
  /** Data held back by a slow connection. */
  unsent: Buffer;
}

/** Thrown when the client gets no reply. */
class NoAnswer extends Error {}

/**
 * Resolves once the server listens. `behaviour` is read again whenever it matters, so changing the
 * object affects a running server and, for most settings, its open connections.
 */
export async function startServer(wholeChain: Chain, behaviour: ElectrumBehaviour, port: number) {
  const chain = chainUntil(wholeChain, () => behaviour.stoppedAt ?? Infinity);
  // All servers here share one certificate, for clients that remember it by host. It protects nothing.
  const pem = readFileSync(path.join(import.meta.dirname, "certificate.pem"));
  const methods = createMethods(chain, behaviour);
  // How often each method was called, including calls that were refused or never answered.
  const requests = new Map<string, number>();
  // Shared by all connections, so a client can't shed its points by connecting again.
  const account = createAccount();
  // The plain TCP sockets, including those that never get as far as TLS. `sessions` has only the
  // ones whose handshake is done.
  const sockets = new Set<Socket>();
  const sessions = new Set<Session>();

  // Never listens itself: the TCP server below passes connections on by emitting `connection`,
  // which lets it refuse or ignore them before the handshake.
  const tlsServer = createTlsServer({ key: pem, cert: pem }, serve);
  // A client that disconnects in the middle of the handshake is no error.
  tlsServer.on("tlsClientError", () => {});
  const server = createServer((socket) => {
    const { connections, maxConnections = Infinity } = behaviour;
    socket.on("error", () => socket.destroy());
    if (connections === "refused" || sockets.size >= maxConnections) return void socket.destroy();
    sockets.add(socket);
    socket.on("close", () => sockets.delete(socket));
    // Without reading, a connection that the client closed would stay open here.
    if (connections === "silent") socket.resume();
    else tlsServer.emit("connection", socket);
  });

  function serve(socket: TLSSocket) {
    const session: Session = {
      socket,
      followsHeaders: false,
      statuses: new Map(),
      throttle: createThrottle(account),
      packets: createPackets(
        (packet) => write(session, packet),
        () => behaviour.packetPauseMs ?? 0,
      ),
      unsent: Buffer.alloc(0),
    };
    // The start of a line whose end hasn't arrived. After the chunks `{"id":1` and `}` with a line
    // break and `{"i`, one request is handled and `{"i` stays here.
    let rest = "";
    account.add(CONNECTION_POINTS);
    sessions.add(session);
    socket.setNoDelay(true);
    // Keeps a character whole if its bytes are split between two chunks.
    socket.setEncoding("utf8");
    socket.on("error", () => socket.destroy());
    socket.on("close", () => sessions.delete(session));
    socket.on("data", (chunk: string) => {
      account.addBytes(chunk.length);
      const lines = (rest + chunk).split("\n");
      // The last piece has no line break yet. It is empty if the chunk ended with one.
      rest = lines.pop()!;
      for (const line of lines) void receive(session, JSON.parse(line) as Request);
    });
  }

  function send(session: Session, message: object) {
    const line = `${JSON.stringify(message)}\n`;
    account.addBytes(line.length);
    session.packets.add(line);
  }

  // Where the packets of a session end up. The settings for delay and speed thus apply to whole
  // packets, not to messages.
  function write(session: Session, packet: Buffer) {
    const writeNow = () => {
      if (behaviour.bytesPerSecond) void trickle(session, packet);
      else if (session.socket.writable) session.socket.write(packet);
    };
    if (behaviour.answerAfterMs) setTimeout(writeNow, behaviour.answerAfterMs);
    else writeNow();
  }

  async function trickle(session: Session, packet: Buffer) {
    const isUnderWay = session.unsent.length > 0;
    session.unsent = Buffer.concat([session.unsent, packet]);
    // Only one loop runs per session. Later packets join `unsent`, which keeps their order and
    // doesn't raise the speed.
    if (isUnderWay) return;
    for (let sentAt = performance.now(); session.unsent.length && session.socket.writable;) {
      await wait(TRICKLE_MS);
      const seconds = (performance.now() - sentAt) / 1000;
      // At 1000 bytes per second, a wait of 50 ms allows 50 bytes. Rounding up sends at least one,
      // and if the limit is lifted meanwhile, Infinity sends all the rest.
      const bytes = Math.ceil((behaviour.bytesPerSecond ?? Infinity) * seconds);
      // Moves on by the time measured, so a timer that fires late makes up for it with more bytes.
      sentAt += seconds * 1000;
      session.socket.write(session.unsent.subarray(0, bytes));
      session.unsent = session.unsent.subarray(bytes);
    }
  }

  async function receive(session: Session, request: Request) {
    requests.set(request.method, (requests.get(request.method) ?? 0) + 1);
    if (!behaviour.throttles) return answer(session, request);
    if (await session.throttle(() => answer(session, request))) return;
    const error = { code: -101, message: "excessive resource usage" };
    send(session, { jsonrpc: "2.0", id: request.id, error });
    // Hands over the error without waiting for the packet to fill or for the pause. The connection
    // is then ended after the same delay that `write` applies.
    session.packets.flush();
    setTimeout(() => session.socket.end(), behaviour.answerAfterMs ?? 0);
  }

  function answer(session: Session, { id, method, params = [] }: Request) {
    // Counted before the work, so calls that fail or stay unanswered cost points too.
    account.add(pointsOf(method));
    try {
      const result = ask(session, method, params);
      // A lie changes only the reply. `ask` has already stored the true status, with which later
      // changes are compared.
      const lie = behaviour.lies?.[method];
      send(session, { jsonrpc: "2.0", id, result: lie ? lie(result, params) : result });
    } catch (error) {
      if (error instanceof NoAnswer) return;
      account.add(ERROR_POINTS);
      if (!(error instanceof AnsweredError)) console.error(`${method}(${params.join()})`, error);
      // An unexpected error is logged here, and the client learns only that there was one.
      const { code, message: reason } =
        error instanceof AnsweredError ? error : { code: -32603, message: "internal error" };
      const message = behaviour.says ? `${reason} ${behaviour.says}` : reason;
      send(session, { jsonrpc: "2.0", id, error: { code, message } });
    }
  }

  // The order decides which setting wins: a configured error comes before `greetsOnly`, and that
  // before silence. Real work starts only when none of them applies.
  function ask(session: Session, method: string, params: unknown[]): unknown {
    const refused = behaviour.errors?.[method];
    if (refused !== undefined) throw new AnsweredError(refused);
    const { greetsOnly } = behaviour;
    if (greetsOnly && method !== "server.version") {
      if (typeof greetsOnly === "object") throw new AnsweredError(greetsOnly.refuse);
      if (greetsOnly === "cut") session.socket.destroy();
      throw new NoAnswer();
    }
    if (behaviour.silentMethods?.includes(method)) throw new NoAnswer();
    // Inherited names such as `toString` must not pass as methods.
    if (!Object.hasOwn(methods, method))
      throw new AnsweredError(`unknown method "${method}"`, -32601);
    if (method === BROADCAST && behaviour.broadcast)
      return broadcastBadly(session, params[0] as string, behaviour.broadcast);
    const result = methods[method]!(...(params as never[]));
    // Reached only if the method didn't throw, so a failed call subscribes to nothing.
    if (method === HEADERS) session.followsHeaders = true;
    if (method === SCRIPT_HASH) session.statuses.set(params[0] as string, result);
    return result;
  }

  function broadcastBadly(session: Session, hex: string, { takes, then }: BroadcastBehaviour) {
    // With `takes`, the transaction really enters the chain, whatever the client is told
    // afterwards. Otherwise only its txid is worked out.
    const txid = takes
      ? methods[BROADCAST]!(hex as never)
      : txidOf(decodeTransaction(Buffer.from(hex, "hex")));
    if (then === "answer") return txid;
    if (then === "cut") session.socket.destroy();
    if (typeof then === "object") throw refusal(then.refuse, hex);
    throw new NoAnswer();
  }

  /** Null for a history that has become too long, which ends the subscription. */
  function statusOf(session: Session, scriptHash: string): unknown {
    try {
      return methods[SCRIPT_HASH]!(scriptHash as never);
    } catch {
      // Also makes the comparison in the listener see `undefined` instead of the old status, so
      // the null is reported even if the last status was null.
      session.statuses.delete(scriptHash);
      return null;
    }
  }

  const stopListening = chain.onChange(({ scriptHashes, newTip }: ChainChange) => {
    for (const session of sessions) {
      // News that is withheld still updates the stored status, so it isn't made up for later.
      const notify = (method: string, ...params: unknown[]) =>
        behaviour.untoldNews?.includes(method) || send(session, { jsonrpc: "2.0", method, params });
      if (newTip && session.followsHeaders) notify(HEADERS, methods[HEADERS]!());
      for (const scriptHash of scriptHashes) {
        if (!session.statuses.has(scriptHash)) continue;
        const status = statusOf(session, scriptHash);
        if (status === session.statuses.get(scriptHash)) continue;
        // `statusOf` may have just ended the subscription, and setting the status would revive it.
        if (session.statuses.has(scriptHash)) session.statuses.set(scriptHash, status);
        notify(SCRIPT_HASH, scriptHash, status);
      }
    }
  });

  server.listen(port, "127.0.0.1");
  // Rejects if the port can't be opened. The address can be read only after this, which matters
  // for port 0, where the system picks one.
  await once(server, "listening");

  function disconnect() {
    for (const socket of sockets) socket.destroy();
  }
  return {
    address: { host: "127.0.0.1", port: (server.address() as AddressInfo).port },
    requests,
    account,
    disconnect,
    async stop() {
      stopListening();
      // Waits for the event from before the close. The server closes only when no connection is
      // left, hence the `disconnect`.
      const closed = once(server, "close");
      server.close();
      disconnect();
      await closed;
    },
  };
}
