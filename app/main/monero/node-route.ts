// Sends requests to a node, over TLS or plain HTTP.
import http from "node:http";
import https from "node:https";
import { isIP } from "node:net";
import tls from "node:tls";
import type { NodeRoute } from "../wallet-program/node-link.js";
import { daemonRpcUrl, leavesTlsOpen, noteTls } from "./rpc/daemon-url.js";

const HANDSHAKE_TIMEOUT_MS = 5_000;
/** Shorter than servers keep an idle connection. */
const IDLE_CONNECTION_MS = 30_000;

/** Accepts self-signed certificates: this keeps out eavesdroppers, but not impostors. */
const UNVERIFIED = { rejectUnauthorized: false };

export function createNodeRoute(daemonAddress: string): NodeRoute {
  const mayUseTls = leavesTlsOpen(daemonAddress);
  const connections = { keepAlive: true, timeout: IDLE_CONNECTION_MS };
  const plain = new http.Agent(connections);
  const secure = new https.Agent({ ...connections, ...(mayUseTls && UNVERIFIED) });
  let looked: Promise<void> | null = null;

  async function lookForTls(): Promise<void> {
    const url = new URL(daemonRpcUrl(daemonAddress, "/"));
    if (mayUseTls && url.protocol === "http:" && (await speaksTls(url))) noteTls(daemonAddress);
  }

  return {
    async request(path, options) {
      await (looked ??= lookForTls());
      const url = new URL(daemonRpcUrl(daemonAddress, path));
      const isTls = url.protocol === "https:";
      const { request } = isTls ? https : http;
      const headers = { ...options.headers, host: url.host };
      // The node may have been unreachable when its use of TLS was checked.
      const lookAgain = () => (looked = null);
      return (
        request(url, { ...options, headers, agent: isTls ? secure : plain })
          .once("error", lookAgain)
          // A proxy that only speaks TLS answers plain HTTP with an error page.
          .once("response", ({ statusCode }) => void (statusCode === 400 && lookAgain()))
      );
    },
    disconnect() {
      for (const agent of [plain, secure]) agent.destroy();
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
