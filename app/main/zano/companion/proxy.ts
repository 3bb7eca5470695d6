// A loopback server for the Zano Companion browser extension, which expects one program that answers
// wallet and node calls. Requests and replies are passed on byte for byte: the extension's token is bound
// to the body, and amounts may be too large for a JavaScript number.
import { once } from "node:events";
import { createServer, type Server, type ServerResponse } from "node:http";
import { walletRpcUrl } from "../../wallet-program/started-program.js";
import { type Answer, refuse } from "./answer.js";
import { createRouter, type RouterOptions } from "./router.js";

const DEFAULT_PORT = 12234;
const PORT_PROBE_RANGE = 10;
const BIND_IP = "127.0.0.1";

const CORS_HEADERS = {
  "Access-Control-Allow-Origin": "*",
  "Access-Control-Allow-Methods": "POST, GET, OPTIONS",
  "Access-Control-Allow-Headers": "Content-Type, Zano-Access-Token",
};

let running: { server: Server; port: number } | null = null;
/** Counts the stops, so that a start that has just found its port knows whether it was cancelled. */
let stops = 0;

export function getCompanionProxyState(): { running: boolean; port: number | null } {
  return { running: running !== null, port: running?.port ?? null };
}

export function stopCompanionProxy(): void {
  stops += 1;
  if (!running) return;
  const { server, port } = running;
  running = null;
  server.close();
  // A call to the wallet may keep a connection open for minutes.
  server.closeAllConnections();
  console.log(`[companion-proxy] stopped (was on port ${port})`);
}

/** Replaces a running proxy. */
export async function startCompanionProxy(
  options: RouterOptions & { preferredPort: number },
): Promise<{ port: number }> {
  stopCompanionProxy();
  const stopsBefore = stops;
  const route = createRouter(options);
  const server = createServer((request, response) => {
    route(request)
      .catch((error: Error) => refuse(500, -32000, error.message || "Proxy error."))
      .then((answer) => send(response, answer))
      .catch(() => response.destroy());
  });
  const port = await bindFirstFreePort(server, options.preferredPort);
  if (stops !== stopsBefore) {
    server.close();
    throw new Error("Companion bridge was stopped while it started.");
  }
  running = { server, port };
  const wallet = walletRpcUrl(options.walletIp, options.walletPort);
  console.log(`[companion-proxy] listening on ${BIND_IP}:${port}, wallet ${wallet}`);
  return { port };
}

function send(response: ServerResponse, { status, type, body }: Answer): void {
  response.writeHead(status, {
    ...CORS_HEADERS,
    ...(type && { "Content-Type": type }),
    // The rest of a body that was too large would be read as the next request.
    ...(status === 413 && { Connection: "close" }),
  });
  response.end(body);
}

async function bindFirstFreePort(server: Server, preferredPort: number): Promise<number> {
  const first = Number(preferredPort) || DEFAULT_PORT;
  let last = first + PORT_PROBE_RANGE - 1;
  let failure: NodeJS.ErrnoException | undefined;
  for (let port = first; port <= last; port++) {
    try {
      await once(server.listen(port, BIND_IP), "listening");
      return port;
    } catch (error) {
      failure = error as NodeJS.ErrnoException;
      // Windows may have reserved hundreds of ports in a row, for Docker or WSL.
      if (failure.code === "EACCES") last += 1;
      else if (failure.code !== "EADDRINUSE") break;
    }
  }
  const reason = failure?.message || "unknown error";
  throw new Error(`Companion bridge could not bind a port (${first}-${last}): ${reason}`);
}
