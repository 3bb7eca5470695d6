// The program's connection to its node. All requests take the same one, one after the other.
import { Agent, request as httpRequest } from "node:http";
import { connect, type Socket, type TcpNetConnectOpts } from "node:net";
import { parseJson, toEpeeJson } from "../epee-rpc.js";
import type { Options } from "./options.js";

export interface Node {
  address: string;
  /** In milliseconds, as given on the command line. */
  timeout: string;
  isThere: boolean;
  /** Tries three times at once, and then throws. */
  request(path: string, body: string | Buffer): Promise<Buffer>;
  /** Returns the result of a JSON-RPC method, or an empty one when the node refuses the call. */
  call<Result>(method: string, params?: unknown): Promise<Partial<Result>>;
}

const TRIES = 3;

export async function connectNode({
  "daemon-address": option = "127.0.0.1:11211",
  "set-timeout": timeout = "10000",
}: Options): Promise<Node> {
  const address = option.replace(/^http:\/\//, "");
  const { hostname: host, port } = new URL(`http://${address}`);
  // As long as the real one, whatever the speed: the application's limits for a silent node don't change either.
  const timeoutMs = Number(timeout);
  const socket = await open({ host, port: Number(port) }, timeoutMs);
  const agent = new OneConnection(socket);

  function send(path: string, body: string | Buffer): Promise<Buffer> {
    return new Promise((resolve, reject) => {
      const headers = { "Content-Length": Buffer.byteLength(body) };
      const request = httpRequest({ host, port, path, headers, agent, timeout: timeoutMs });
      request.on("timeout", () => request.destroy(new Error(`${address} is silent`)));
      request.on("error", reject);
      request.on("response", (response) => {
        const isFine = response.statusCode === 200;
        response.toArray().then((chunks) => {
          if (isFine) resolve(Buffer.concat(chunks as Buffer[]));
          else reject(new Error(`${address} replied with status ${response.statusCode}`));
        }, reject);
      });
      request.end(body);
    });
  }

  async function request(path: string, body: string | Buffer, tries = TRIES): Promise<Buffer> {
    try {
      return await send(path, body);
    } catch (error) {
      if (tries === 1) throw error;
      return request(path, body, tries - 1);
    }
  }

  return {
    address,
    timeout,
    isThere: socket !== undefined,
    request: (path, body) => request(path, body),
    async call<Result>(method: string, params: unknown = {}) {
      const body = toEpeeJson({ id: "0", jsonrpc: "2.0", method, params });
      const reply = parseJson((await request("/json_rpc", body)).toString());
      return (reply as { result?: Result } | undefined)?.result ?? {};
    },
  };
}

/** Undefined when the node can't be reached. */
function open(target: TcpNetConnectOpts, timeoutMs: number): Promise<Socket | undefined> {
  return new Promise((resolve) => {
    const socket = connect({ ...target, timeout: timeoutMs });
    socket.on("connect", () => resolve(socket.setTimeout(0)));
    socket.on("timeout", () => socket.destroy());
    socket.on("error", () => undefined).on("close", () => resolve(undefined));
  });
}

/** Begins with a connection that is already open, and opens the next one only when that has broken. */
class OneConnection extends Agent {
  constructor(private opened?: Socket) {
    super({ keepAlive: true, maxSockets: 1 });
  }

  override createConnection(target: TcpNetConnectOpts): Socket {
    const { opened } = this;
    this.opened = undefined;
    return opened?.writable ? opened : connect(target);
  }
}
