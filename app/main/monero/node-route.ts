// Sends requests to a node, over TLS or plain HTTP.
import http from "node:http";
import https from "node:https";
import { isIP } from "node:net";
import tls from "node:tls";
import { daemonRpcUrl, leavesTlsOpen } from "./rpc/daemon-url.js";

const HANDSHAKE_TIMEOUT_MS = 5_000;
/** Shorter than servers keep an idle connection. */
const IDLE_CONNECTION_MS = 30_000;

/** Accepts self-signed certificates: this keeps out eavesdroppers, but not impostors. */
const UNVERIFIED = { rejectUnauthorized: false };

interface Route {
  isTls: boolean;
  agent: http.Agent;
}

export function createNodeRoute(daemonAddress: string) {
  const connections = { keepAlive: true, timeout: IDLE_CONNECTION_MS };
  const plain = { isTls: false, agent: new http.Agent(connections) };
  const verified = { isTls: true, agent: new https.Agent(connections) };
  const unverified = { isTls: true, agent: new https.Agent({ ...connections, ...UNVERIFIED }) };
  let found: Promise<Route> | null = null;

  async function find(): Promise<Route> {
    const url = new URL(daemonRpcUrl(daemonAddress, "/"));
    if (leavesTlsOpen(daemonAddress)) return (await speaksTls(url)) ? unverified : plain;
    return url.protocol === "https:" ? verified : plain;
  }

  return {
    /** Starts a request, which the caller has to end. */
    async request(path: string, options: http.RequestOptions): Promise<http.ClientRequest> {
      const url = new URL(daemonRpcUrl(daemonAddress, path));
      const { isTls, agent } = await (found ??= find());
      url.protocol = isTls ? "https:" : "http:";
      const { request } = isTls ? https : http;
      const headers = { ...options.headers, host: url.host };
      // The node may have been unreachable when its use of TLS was checked.
      const forget = () => (found = null);
      return request(url, { ...options, headers, agent }).once("error", forget);
    },
    /** Closes all connections; a new request opens new ones. */
    disconnect(): void {
      for (const { agent } of [plain, verified, unverified]) agent.destroy();
    },
  };
}

/** Most nodes accept TLS and plain HTTP on the same port. */
function speaksTls({ hostname, port }: URL): Promise<boolean> {
  const host = hostname.replace(/^\[|\]$/g, "");
  return new Promise((resolve) => {
    const socket = tls.connect({
      host,
      port: Number(port || 80),
      ...(!isIP(host) && { servername: host }),
      ...UNVERIFIED,
      timeout: HANDSHAKE_TIMEOUT_MS,
    });
    const settle = (speaks: boolean) => {
      socket.destroy();
      resolve(speaks);
    };
    socket.once("secureConnect", () => settle(true));
    socket.once("timeout", () => settle(false));
    socket.on("error", () => settle(false));
  });
}
