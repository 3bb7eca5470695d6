// The way from the wallet program to its node. The program reads the chain in passes during which it
// answers nobody, and loses what it has read when it is ended within one. A cut of this way ends a pass at
// once and loses nothing.
import http from "node:http";
import https from "node:https";
import type { AddressInfo, Socket } from "node:net";
import { daemonRpcUrl } from "./rpc/daemon-url.js";

export interface NodeLink {
  /** What the program is given for its node: host and port. */
  readonly address: string;
  /** Ends every connection, and each new one as it comes. */
  cut(): void;
  /** Lets the program through again. */
  join(): void;
  /** Ends the way for good. */
  close(): void;
  /** How far up the program has fetched blocks in this pass; null before the first. */
  readHeight(): number | null;
}

/** Takes the address of a node as the user writes it. */
export async function createNodeLink(daemonAddress: string): Promise<NodeLink> {
  const sockets = new Set<Socket>();
  let isCut = false;
  let height: number | null = null;

  const server = http.createServer((request, response) => {
    const url = new URL(daemonRpcUrl(daemonAddress, request.url));
    const { request: send } = url.protocol === "https:" ? https : http;
    const headers = { ...request.headers, host: url.host };
    const forwarded = send(url, { method: request.method, headers }, (reply) => {
      response.writeHead(reply.statusCode!, reply.headers);
      reply.pipe(response);
    });
    forwarded.on("error", () => response.destroy());
    request.pipe(forwarded);
  });
  server.on("connection", (socket) => {
    if (isCut) return socket.destroy();
    sockets.add(socket);
    socket.once("close", () => sockets.delete(socket));
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(0, "127.0.0.1", resolve);
  });

  function cut(): void {
    isCut = true;
    height = null;
    for (const socket of sockets) socket.destroy();
  }
  return {
    address: `127.0.0.1:${(server.address() as AddressInfo).port}`,
    cut,
    join() {
      isCut = false;
    },
    close() {
      cut();
      server.close();
    },
    readHeight: () => height,
  };
}
