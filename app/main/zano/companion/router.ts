// Checks each request of the extension and passes it to the wallet program or to a node.
import type { IncomingMessage } from "node:http";
import { verifyCompanionToken } from "../program/access-token.js";
import { type Answer, JSON_TYPE, refuse } from "./answer.js";
import { createNodeRoute, isNodeMethod } from "./node-route.js";
import { createWalletRoute, refuseSeedExport, type WalletRouteOptions } from "./wallet-route.js";

const MAX_BODY_BYTES = 1_000_000;
const MAX_SALTS = 500;
const SALT_LIFE_SECONDS = 120;

export interface RouterOptions extends WalletRouteOptions {
  /** Called for each request, so that a replaced secret stops working at once. */
  getSecret: () => string;
}

/** Outlives the proxy, which is replaced at each start of a wallet. */
const isReplay = createReplayCheck();

export function createRouter(options: RouterOptions) {
  const askChain = createNodeRoute();
  const askWallet = createWalletRoute(options);

  return async function route(request: IncomingMessage): Promise<Answer> {
    if (request.method === "OPTIONS") return { status: 204 };
    const path = request.url!.split("?")[0];
    if (path === "/ping") return { status: 200, type: JSON_TYPE, body: "{}" };
    if (request.method !== "POST" || path !== "/json_rpc") {
      return { status: 404, type: JSON_TYPE, body: JSON.stringify({ error: "Not found" }) };
    }
    const body = await readBody(request);
    if (!body) return refuse(413, -32600, "Request body too large.");

    const token = request.headers["zano-access-token"];
    const verdict = verifyCompanionToken(options.getSecret(), token, body);
    if (!verdict.ok) return refuse(401, -32001, verdict.error);
    const method = methodOf(body);
    if (method === null) return refuse(400, -32700, "Parse error.");
    const refusal = refuseSeedExport(body);
    if (refusal) return refusal;
    if (isReplay(verdict.payload, token)) return refuse(401, -32001, "Token replay detected.");
    return isNodeMethod(method) ? askChain(method, body) : askWallet(method, body, request.headers);
  };
}

/** An intercepted payment request must not work a second time. */
function createReplayCheck() {
  const expiries = new Map<string, number>();
  return function isReplay(payload: Record<string, unknown>, token: unknown): boolean {
    const { exp } = payload;
    const salt = typeof payload.salt === "string" ? payload.salt : String(token).trim();
    const now = Date.now() / 1000;
    if (expiries.size > MAX_SALTS) {
      for (const [known, expiry] of expiries) if (expiry < now) expiries.delete(known);
    }
    if (expiries.has(salt)) return true;
    expiries.set(salt, typeof exp === "number" ? exp : now + SALT_LIFE_SECONDS);
    return false;
  };
}

/** Returns null when the body is too large. */
async function readBody(request: IncomingMessage): Promise<Buffer<ArrayBuffer> | null> {
  const chunks: Buffer[] = [];
  let size = 0;
  // The connection must stay open for the refusal.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += (chunk as Buffer).length;
    if (size > MAX_BODY_BYTES) return null;
    chunks.push(chunk as Buffer);
  }
  return Buffer.concat(chunks);
}

/** Returns null when the body isn't JSON. */
function methodOf(body: Buffer): string | null {
  try {
    const { method } = (JSON.parse(body.toString("utf8")) ?? {}) as { method?: unknown };
    return typeof method === "string" ? method : "";
  } catch {
    return null;
  }
}
